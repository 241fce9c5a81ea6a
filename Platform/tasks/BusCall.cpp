#include "Platform/tasks/BusCall.h"

#include "Platform/tasks/Promise.h"

#include <QDBusPendingCallWatcher>

Task<QDBusMessage> answerTo(QDBusMessage call, QDBusConnection bus, Seconds limit)
{
    const QDBusPendingCallWatcher watcher(bus.asyncCall(call, int(limit / 1ms)));
    // Without a connection it has finished before it could say so.
    if (!watcher.isFinished()) {
        const Promise<> answered;
        QObject::connect(&watcher, &QDBusPendingCallWatcher::finished, [answered] { answered.finish(); });
        co_await answered;
    }
    co_return watcher.reply();
}
