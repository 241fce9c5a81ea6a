#pragma once

#include "Platform/tasks/TaskOwner.h"

#include <QDBusConnection>

/// Hears from NetworkManager whether the person pays for the traffic. Without it, nobody does.
class MeteredWatch : public QObject {
    Q_OBJECT
public:
    explicit MeteredWatch(std::function<void(bool isMetered)> tell,
                          const QDBusConnection &bus = QDBusConnection::systemBus());

private Q_SLOTS:
    void lookAgain();

private:
    Task<> look();

    std::function<void(bool)> tell_;
    QDBusConnection bus_;
    TaskOwner tasks_;
};
