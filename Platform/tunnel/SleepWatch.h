#pragma once

#include <QDBusConnection>
#include <QDBusPendingCall>

/// Hears from the login manager that the computer is going to sleep, and that it has woken. The computer stays
/// awake until the first has been told.
class SleepWatch : public QObject {
    Q_OBJECT
public:
    explicit SleepWatch(std::function<void(bool isAsleep)> tell,
                        const QDBusConnection &bus = QDBusConnection::systemBus());

private Q_SLOTS:
    void prepareForSleep(bool isAsleep);

private:
    void delaySleep();

    std::function<void(bool)> tell_;
    QDBusConnection bus_;
    /// Its reply holds the descriptor whose closing lets the computer sleep.
    std::optional<QDBusPendingCall> lock_;
};
