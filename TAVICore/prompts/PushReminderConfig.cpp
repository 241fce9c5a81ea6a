/*
 * Supplies the reminder settings that apply by default and picks the text to show out of any such
 * settings. builtIn() turns its table into the nested map, application first and then language,
 * that bodyText() searches, so both depend on the same spelling of those keys. The field lists
 * give the structure its JSON form, and decoded settings are searched in the same way as the
 * built-in ones.
 */
#include "TAVICore/prompts/PushReminderConfig.h"

#include "Platform/json/Json.h"

JSON_FIELDS(PushReminderEscalation, afterDismissCount, intervalHoursAfterEscalation)
JSON_FIELDS(PushReminderConfig, enabled, minIntervalHours, escalation, showOnColdStart, showOnForegroundReturn, texts)

PushReminderConfig PushReminderConfig::builtIn()
{
    // A row carries the texts of both applications. A pointer left out would be null and become an
    // empty text, which bodyText() would return instead of falling back to English, because the
    // language has its key all the same.
    static constexpr struct {
        const char *language, *vpn, *messenger;
    } table[]{
        {"ru", "Включите разрешение на push-уведомления — это обеспечит более качественное VPN-соединение.",
         "Включите разрешение на push-уведомления — это обеспечит более качественную работу мессенджера и звонков."},
        {"en", "Enable push notifications — this ensures a better VPN connection.",
         "Enable push notifications — this ensures better messaging and call delivery."},
        {"hy", "Միացրեք push-ծանուցումները — սա կապահովի VPN-ի ավելի որակյալ միացում:",
         "Միացրեք push-ծանուցումները — սա կապահովի մեսենջերի և զանգերի ավելի որակյալ աշխատանք:"},
        {"de", "Aktivieren Sie Push-Benachrichtigungen — das sorgt für eine bessere VPN-Verbindung.",
         "Aktivieren Sie Push-Benachrichtigungen — das sorgt für besseres Messaging und Anrufzustellung."},
        {"es", "Active las notificaciones push: garantiza una mejor conexión VPN.",
         "Active las notificaciones push: garantiza un mejor funcionamiento de la mensajería y las llamadas."},
        {"fr", "Activez les notifications push : cela garantit une meilleure connexion VPN.",
         "Activez les notifications push : cela garantit un meilleur fonctionnement de la messagerie et des appels."},
        {"it", "Attiva le notifiche push: garantisce una migliore connessione VPN.",
         "Attiva le notifiche push: garantisce un migliore funzionamento di messaggi e chiamate."},
        {"pt", "Ative as notificações push — isso garante uma conexão VPN melhor.",
         "Ative as notificações push — isso garante melhor funcionamento de mensagens e chamadas."},
        {"ar", "فعّل إشعارات Push — يضمن ذلك اتصال VPN أفضل.",
         "فعّل إشعارات Push — يضمن ذلك تشغيلاً أفضل للرسائل والمكالمات."},
        {"fa", "اعلانهای push را فعال کنید — این کار اتصال VPN بهتری را تضمین میکند.",
         "اعلانهای push را فعال کنید — این کار عملکرد بهتر پیامرسان و تماسها را تضمین میکند."},
        {"bn", "পুশ নোটিফিকেশন চালু করুন — এটি আরও ভালো VPN সংযোগ নিশ্চিত করবে।",
         "পুশ নোটিফিকেশন চালু করুন — এটি মেসেজিং এবং কলের আরও ভালো ডেলিভারি নিশ্চিত করবে।"},
        {"vi", "Bật thông báo push — điều này đảm bảo kết nối VPN tốt hơn.",
         "Bật thông báo push — điều này đảm bảo tin nhắn và cuộc gọi hoạt động tốt hơn."},
        {"zh-Hans", "开启推送通知 — 这将确保更稳定的 VPN 连接。", "开启推送通知 — 这将确保更稳定的消息和通话送达。"},
    };
    // The intervals and switches keep the defaults of the struct; only the texts are filled in
    // here.
    PushReminderConfig config;
    for (const auto &row : table) {
        config.texts["vpn"][row.language] = row.vpn;
        config.texts["messenger"][row.language] = row.messenger;
    }
    return config;
}

std::optional<QString> PushReminderConfig::bodyText(const QString &variant, const QString &language) const
{
    const auto byLanguage = texts.value(variant);
    // This must come before the lookup below: the arguments of value() are evaluated even when
    // they aren't needed, and first() must not be called on an empty map.
    if (byLanguage.isEmpty())
        return {};
    // The language is tried as given, then in lower case, then "en", then the first key in sort
    // order. With the built-in texts "zh-Hans" is found as it stands, "DE" is found as "de", and
    // "ja" gets the English text.
    return byLanguage.value(language, byLanguage.value(language.toLower(), byLanguage.value("en", byLanguage.first())));
}
