#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"

#include <QDBusConnection>

/// Hears from the login manager that the person has logged out: they had a graphical session, and have none left that
/// isn't closing. Their bus and its services may live on after that. Without a login manager it tells nothing.
class LogoutWatch : public QObject {
    Q_OBJECT
public:
    /// The login manager doesn't announce that a session begins to close, only what mostly comes with it.
    static constexpr auto lookPeriod = 30s;

    explicit LogoutWatch(std::function<void()> tell, const QDBusConnection &bus = QDBusConnection::systemBus());

private Q_SLOTS:
    void lookAgain();

private:
    Task<> look();
    /// Nothing when the login manager can't say.
    Task<std::optional<bool>> hasGraphicalSession();

    std::function<void()> tell_;
    QDBusConnection bus_;
    /// Runs from the first sight of a graphical session to the log-out.
    std::optional<Timer> whileLoggedIn_;
    TaskOwner tasks_;
};
