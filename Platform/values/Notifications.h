#pragma once

#include "Platform/values/Observation.h"

/// Named messages between parts of one process that don't know each other.
class Notifications {
public:
    static Notifications &shared();

    void post(const QString &name, const QVariantMap &values = {});
    /// The observer is called in a later turn of the loop, once for each message posted from now on.
    Observation observe(const QString &name, std::function<void(const QVariantMap &)> observer);

private:
    QHash<QString, Observers<QVariantMap>> observers_;
};
