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
    /// "apple", "google", "telegram" or "email"
    QString id;
    QString icon;
    QString title;
    /// The person's name there.
    QString detail;

    /// Empty for a guest.
    static QList<AccountIdentity> list(const std::optional<APIUserProfile> &profile);
    /// "@robin"; empty without a user name.
    static QString telegramHandle(const APIUserProfile &profile);
};
