#pragma once

#include "TAVICore/account/UserProfile.h"

#include <QtQml/qqmlregistration.h>

/// One way to sign in to an account, as the account's screens show it.
struct AccountIdentity {
    Q_GADGET
    QML_VALUE_TYPE(accountIdentity)
    Q_PROPERTY(QString id MEMBER id CONSTANT)
    Q_PROPERTY(QString icon MEMBER icon CONSTANT)
    Q_PROPERTY(QString title MEMBER title CONSTANT)
    Q_PROPERTY(QString detail MEMBER detail CONSTANT)

public:
    /// The provider: "apple", "google", "telegram" or "email".
    QString id;
    QString icon;
    QString title;
    /// The person's address or user name with the provider, or a note that stands in for it.
    QString detail;

    /// Lists the identities that are linked to the profile; a guest has none.
    static QList<AccountIdentity> list(const std::optional<APIUserProfile> &profile);
    /// The Telegram user name in the form "@robin"; empty when the profile has none.
    static QString telegramHandle(const APIUserProfile &profile);
};
