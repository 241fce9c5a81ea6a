#pragma once

#include "Platform/keychain/Keychain.h"
#include "Platform/tasks/Promise.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusServiceWatcher>

/// Opens the desktop's keyring, or has one made where there is none and `mayMake`; the desktop asks the person for the
/// password. This speaks to the secret service without libsecret, which can't name the window that the question belongs
/// to, and waits for ever where a service answers otherwise than GNOME's.
Task<KeychainStatus> openKeyring(QDBusConnection bus, QString window, bool mayMake = true);
/// Whether that would ask nothing. KDE's keyring counts as locked until a program has opened it, though the person may
/// have given the password to another.
Task<bool> opensUnasked(QDBusConnection bus);
/// Calls `arrived` when a secret service comes, for as long as the result lives.
std::unique_ptr<QObject> watchForKeyring(const QDBusConnection &bus, std::function<void()> arrived);

/// One question of the secret service. One for a new keyring's password is taken back with this object. One that opens
/// a keyring stays: GNOME's service would crash, KeePassXC's shows it on, and whoever answers it later does so for all.
class KeyringQuestion : public QObject {
    Q_OBJECT
public:
    KeyringQuestion(const QDBusConnection &bus, QString path, bool makesKeyring);
    ~KeyringQuestion() override;

    /// Shows the question, above the window where the desktop can do that. Unavailable when the keyring ends first,
    /// which is no answer of the person's.
    Task<KeychainStatus> ask(QString window);

private Q_SLOTS:
    void noteAnswer(const QDBusMessage &answer);

private:
    QDBusConnection bus_;
    QString path_;
    bool makesKeyring_;
    QDBusServiceWatcher service_;
    Promise<KeychainStatus> answer_;
};
