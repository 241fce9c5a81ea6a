#pragma once

#include "Platform/keychain/Keychain.h"
#include "Platform/time/Clock.h"

typedef struct _GCancellable GCancellable;
typedef struct _GDBusConnection GDBusConnection;
typedef struct _SecretService SecretService;

/// The keychain on the secret service that the desktop runs, in the person's default collection.
class DesktopKeychain : public Keychain {
protected:
    Answer readSecret(const KeychainItem &item) override;
    KeychainStatus addSecret(const KeychainItem &item, const QByteArray &secret) override;
    KeychainStatus saveSecret(const KeychainItem &item, const QByteArray &secret) override;
    KeychainStatus removeSecret(const KeychainItem &item) override;
    Task<KeychainStatus> askToUnlock(bool mayMake) override;
    Task<bool> unlocksUnasked() override;
    Task<KeychainStatus> load(QList<KeychainItem> items, bool asks) override;
    std::unique_ptr<QObject> watchForService(std::function<void()> arrived) override;

private:
    struct Exchange;
    using Call = std::function<Answer(const Exchange &)>;
    Answer ask(const Call &call, Seconds &refusedUntil);
    Answer askOnWorker(const Call &call, GCancellable *cancellable);
    KeychainStatus write(const KeychainItem &item, const Answer &written, const Call &call);
    bool isKnown(const KeychainItem &item, int changes) const;

    /// What was read or written, and how often the item had been changed by then.
    struct Known {
        int changes;
        Answer answer;
    };
    std::map<KeychainItem, Known> known_;
    /// In uptime. A keychain that is asked often costs little while it is locked, or its service hangs.
    Seconds silentUntil_{};
    /// The same for writes alone: on a full disk reads still work.
    Seconds fullUntil_{};
    std::shared_ptr<SecretService> service_;
    /// KeePassXC lets a connection read, and not a program: this one must stay.
    std::shared_ptr<GDBusConnection> connection_;
    /// It has been started anew since it let us read, and must be asked again before it takes anything.
    bool hidesSecrets_ = false;
    QThreadPool worker_;
};
