#pragma once

#include <QDBusConnection>

/// A session bus with a secret service and settings of a test's own, which processes that are started
/// afterwards share (see OtherProcess). The test can lock the service, and end it.
class SecretSession {
public:
    SecretSession();
    SecretSession(const SecretSession &) = delete;
    ~SecretSession() { end(); }

    QDBusConnection bus() const;
    /// Removes all secrets.
    void clear();
    void lock();
    /// Of the secret service.
    qint64 processId() const { return keyring_.processId(); }
    void end();

private:
    QTemporaryDir folder_;
    QProcess bus_;
    QProcess keyring_;
};
