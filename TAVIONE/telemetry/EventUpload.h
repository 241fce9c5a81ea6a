#pragma once

#include "TAVICore/events/ClientEventQueue.h"

/// Brings the client events to the address of the setting "EventsURL". Without one they stay in their queue.
class EventUpload {
public:
    /// Sends what waits and all that follows, if the person has consented.
    void start();

private:
    Task<> send(QString url, QList<ClientEventQueue::Event> events);

    Timer rest_;
    TaskOwner tasks_;
};
