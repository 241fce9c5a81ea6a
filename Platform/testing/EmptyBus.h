#pragma once

#include <QDBusConnection>

/// A session bus of the test's own, on which nothing is started by itself.
class EmptyBus {
public:
    EmptyBus();
    EmptyBus(const EmptyBus &) = delete;
    ~EmptyBus();

    const QString &address() const { return address_; }
    QDBusConnection join();

private:
    QTemporaryDir folder_;
    QProcess daemon_;
    QString address_;
    QStringList names_;
};
