#pragma once

#include "DevService/Operations.h"
#include "TAVICore/account/Devices.h"
#include "TAVICore/account/EmailCodeMergePreview.h"
#include "TAVICore/account/SignIn.h"

/// People's accounts, the devices in them, and the tokens that stand for both.
class Accounts {
public:
    struct Account {
        APIUserProfile profile;
        QString password;
        /// Opens the account's list of tunnel configurations, with no other proof.
        QString configToken;
        /// The location that the person chose; empty leaves it to the service.
        QString group;
        QJsonObject bypass;
        QJsonObject protection;
        /// What was blocked, by day, as each device told it last.
        QMap<QString, QMap<QString, QJsonObject>> blocked;
        /// Whether anybody has signed in to it.
        bool isKnown = false;

        void fields(JsonFields &json);
    };

    /// A way to prove who one is, as the profile tells of it.
    struct Identity {
        std::optional<bool> APIUserProfile::*isLinked;
        std::optional<QString> APIUserProfile::*name;
    };
    static const Identity email, google, apple;

    static constexpr auto tokenLifetime = 24h;
    static constexpr int deviceLimit = 5;

    /// The account that asks, by its token, or none without one. Refuses a token that has ended.
    Account *current(const Call &call);
    /// The same for operations that need one: refuses all others.
    Account &signedIn(const Call &call);

    Account *find(const Identity &identity, const QString &name);
    /// Refuses an unknown token.
    Account &withConfigToken(const QString &token);
    /// The account that the device was in last, or a new one.
    Account &ofDevice(const QString &id);
    bool hasDevice(const QString &id) const { return devices_.contains(id); }
    /// The account of an identity. One that is unknown becomes part of the account that asks, or of a new one.
    Account &ofIdentity(const Identity &identity, const QString &name, const Call &call);
    static void link(Account &account, const Identity &identity, const QString &name);
    void remove(const Account &account);

    /// Every way to sign in ends here: the device that asks goes into the account. The one that it leaves is
    /// merged into it, but only after the person agreed when it was more than the device's own.
    AuthResponse enter(Account &account, const Call &call, const QString &conflict = "EMAIL_TAKEN");
    /// Says how many devices moved.
    int merge(const Account &from, Account &into);

    /// The device that asks, with what it now says of itself.
    APIDeviceInfo &device(const Call &call);
    QList<APIDeviceInfo> devicesOf(const Account &account) const;
    void removeDevice(const Account &account, const QString &id);

    /// A token for the same device and account; all who hold the old one get the same. Refuses a token that
    /// was never given out, or was taken back.
    QString successorOf(const QString &token);
    /// Whether it is time to give out the successor.
    bool isAgeing(const QString &token) const;

    void fields(JsonFields &json);

private:
    struct Device {
        APIDeviceInfo info;
        qint64 account = 0;

        void fields(JsonFields &json);
    };
    struct Session {
        QString device;
        qint64 account = 0;
        QDateTime end;
        QString successor;

        void fields(JsonFields &json);
    };
    Account &create();
    Account *find(const std::function<bool(const Account &)> &isMeant);
    EmailCodeMergePreview preview(const Account &from, const Account &into) const;
    QString open(const QString &device, qint64 account);
    bool isOpen(const QString &token) const;

    std::map<qint64, Account> accounts_;
    std::map<QString, Device> devices_;
    std::map<QString, Session> sessions_;
    qint64 lastId_ = 0;
};
