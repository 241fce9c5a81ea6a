/*
 * Decides whether the links to the website and to Telegram show, and under which titles. The
 * service's answer goes through apply() into the defaults, and the getters read it from there, so
 * the last answer also holds after a restart or a failed request. The person's own switches have
 * keys of their own, which apply() never touches. refresh() is called by a timer, when the
 * application becomes active and when the markup appears, and its interval keeps these from asking
 * too often.
 */
#include "TAVIONE/account/CabinetLinksSettings.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/Desktop.h"
#include "Platform/http/WebAddress.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/content/ContentAPI.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVIONE/cards/CardActions.h"
#include "TAVIONE/shell/AppMessages.h"

namespace {

constexpr auto siteKey = "cabinetLinks.site";
constexpr auto telegramKey = "cabinetLinks.telegram";
constexpr auto userSiteKey = "cabinetLinks.user.site";
constexpr auto userTelegramKey = "cabinetLinks.user.telegram";
constexpr auto siteLabelsKey = "cabinetLinks.labels.site";
constexpr auto telegramLabelsKey = "cabinetLinks.labels.telegram";
constexpr auto telegramURLKey = "cabinetLinks.telegramUrl";
/// Among the labels by language, the one for all others.
constexpr auto anyLanguage = "_server";

Defaults &store()
{
    return Defaults::standard();
}

bool isMainBrand()
{
    return BrandConfig::current().authMode == BrandAuthMode::tavi;
}

// The stored map is replaced as a whole, so a label that the service no longer sends disappears.
void storeLabels(const char *key, const QMap<QString, QString> &byLanguage, const std::optional<QString> &single)
{
    QVariantMap labels;
    for (const auto &[language, label] : byLanguage.asKeyValueRange())
        labels.insert(language, label);
    if (single)
        labels.insert(anyLanguage, *single);
    store().set(key, labels);
}

// Tries the full language code, its first two letters, English and then the label for all
// languages. With "pt-BR" these are "pt-BR", "pt", "en" and "_server"; only when none is stored
// does `otherwise` count.
QString label(const char *key, const QString &otherwise)
{
    const auto labels = store().get<QVariantMap>(key, {});
    const QString code = LocalizationManager::shared().currentLanguageCode();
    for (const auto &language : QStringList{code, code.left(2).toLower(), "en", anyLanguage}) {
        if (labels.contains(language))
            return labels[language].toString();
    }
    return otherwise;
}

} // namespace

CabinetLinksSettings &CabinetLinksSettings::shared()
{
    return World::shared<CabinetLinksSettings>();
}

CabinetLinksSettings::CabinetLinksSettings()
    : poll_(Clock::shared().every(120s, [this] { refresh(60s); })),
      activation_(observe<AppDidBecomeActive>([this] { refresh(5s); })),
      language_(Texts::shared().language.observe([this](const auto &) { Q_EMIT changed(); }))
{
    // Nothing has been fetched yet, so this one asks at once, whatever the interval.
    refresh(60s);
}

bool CabinetLinksSettings::siteEnabledByServer() const
{
    // Until the service has said otherwise the site is allowed, while Telegram below is not.
    return isMainBrand() && store().get(siteKey, true);
}

bool CabinetLinksSettings::telegramEnabledByServer() const
{
    // Needs a stored address too, since openTelegram() would have nothing to open without one.
    return isMainBrand() && store().get(telegramKey, false) && store().has(telegramURLKey);
}

bool CabinetLinksSettings::userSite() const
{
    return store().get(userSiteKey, true);
}

bool CabinetLinksSettings::userTelegram() const
{
    return store().get(userTelegramKey, true);
}

void CabinetLinksSettings::setUserSite(bool wanted)
{
    store().set(userSiteKey, wanted);
    Q_EMIT changed();
}

void CabinetLinksSettings::setUserTelegram(bool wanted)
{
    store().set(userTelegramKey, wanted);
    Q_EMIT changed();
}

QString CabinetLinksSettings::siteTitle() const
{
    return label(siteLabelsKey, localized("cabinet_link_site"));
}

QString CabinetLinksSettings::telegramTitle() const
{
    return label(telegramLabelsKey, localized("cabinet_link_telegram"));
}

void CabinetLinksSettings::refresh(Seconds minInterval)
{
    const auto now = Clock::shared().sinceBoot();
    // With an interval of 5 s and a fetch at 100 s, a call at 103 s does nothing and one at 106 s
    // asks again.
    if (lastFetchAt_ && now - *lastFetchAt_ < minInterval)
        return;
    // Noted before the request goes out, so calls during the wait are held back, and a failed
    // request counts as well.
    lastFetchAt_ = now;
    tasks_.start([this]() -> Task<> {
        try {
            apply(co_await api::fetchCabinetLinksConfig());
        } catch (const APIError &) {
            // What is stored stays.
        }
    });
}

void CabinetLinksSettings::apply(const CabinetLinksConfig &config)
{
    // Only a web address is kept, because openTelegram() hands the stored text to the desktop to
    // open.
    const bool isWeb = isWebAddress(config.telegramUrl.value_or(QString()));
    // Labels, address and switches come from one answer and are stored in one transaction.
    store().transaction([&] {
        storeLabels(siteLabelsKey, config.webLabels, config.webLabel);
        storeLabels(telegramLabelsKey, config.telegramLabels, config.telegramLabel);
        store().set(telegramURLKey, isWeb ? config.telegramUrl : std::nullopt);
        // A switch missing from the answer keeps its stored value, unlike the labels and the
        // address, which are replaced each time.
        if (config.web)
            store().set(siteKey, *config.web);
        if (config.telegram)
            store().set(telegramKey, *config.telegram);
    });
    Q_EMIT changed();
}

void CabinetLinksSettings::openSite()
{
    CardActions::shared().openCabinetViaOneTimeLink("plate");
}

void CabinetLinksSettings::openTelegram() const
{
    Desktop::shared().openPrivately(store().get(telegramURLKey, QString()));
}
