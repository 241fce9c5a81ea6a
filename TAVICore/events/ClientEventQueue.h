#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "TAVICore/events/ErrorReason.h"

#include <QJsonObject>

class JsonFields;

/// What the application tells the service about its use and its troubles. Events wait here, across restarts
/// too, until the service has taken them. Nothing is recorded where the brand has telemetry switched off.
///
///     ClientEventQueue::shared().track({.event = "push_permission", .state = source, .result = "denied"});
class ClientEventQueue {
public:
    struct Event {
        QString event;
        std::optional<QString> reason, cred, state, result, detail;
        /// More facts, sent as "contextJSON".
        QJsonObject context;

        /// Filled in by the queue; the time may be given, for an event that is told later.
        std::optional<qint64> clientTs, clientElapsedMs;
        std::optional<QString> sessionId, build, seriesId;

        void fields(JsonFields &json);
    };

    ClientEventQueue();
    ~ClientEventQueue();
    static ClientEventQueue &shared();

    void track(Event event);
    /// The short name of an error, for an event's `reason`.
    static QString reason(const std::exception_ptr &error) { return reasonOf(error); }

    /// Marks the events from now on as belonging to one series of connects.
    std::optional<QString> seriesId;

    /// Brings events to the service; throws when it didn't take them. Set where the API client lives.
    std::function<Task<>(QList<Event>)> upload;
    /// Uploads what waits, until nothing does or the service fails to take it.
    Task<> flush();
    /// Stores what waits at once. Otherwise that is done a moment after each event, and at the end.
    bool persistNow();

    const QList<Event> &waiting() const { return events_; }

private:
    QList<Event> events_;
    /// How many events have ever left the front of the queue.
    qint64 gone_ = 0;
    const QString sessionId_;
    bool isUnsaved_ = false;
    Timer saving_;
    bool isUploading_ = false;
    TaskOwner tasks_;
};
