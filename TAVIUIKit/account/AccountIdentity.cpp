#include "TAVIUIKit/account/AccountIdentity.h"

#include "Platform/texts/Texts.h"

QList<AccountIdentity> AccountIdentity::list(const std::optional<APIUserProfile> &profile)
{
    QList<AccountIdentity> identities;
    const auto add = [&](const char *id, const char *icon, const QString &title, const std::optional<QString> &name,
                         const QString &otherwise = localized("merge_linked")) {
        identities << AccountIdentity{id, icon, title, name && !name->isEmpty() ? *name : otherwise};
    };
    if (!profile)
        return identities;
    if (profile->hasApple == true) {
        add("apple", "apple.logo", localized("apple_id_type"), profile->appleEmail,
            profile->appleEmailHidden == true ? localized("account_apple_email_hidden") : localized("merge_linked"));
    }
    if (profile->hasGoogle == true)
        add("google", "g.circle.fill", localized("auth_google_title"), profile->googleEmail);
    if (profile->hasTelegram == true)
        add("telegram", "paperplane.fill", localized("telegram"), telegramHandle(*profile));
    if (profile->hasEmailAuth == true)
        add("email", "envelope.fill", localized("auth_taviid_title"), profile->displayEmail());
    return identities;
}

QString AccountIdentity::telegramHandle(const APIUserProfile &profile)
{
    const QString name = profile.telegramUsername.value_or(QString());
    return name.isEmpty() || name.startsWith('@') ? name : '@' + name;
}
