#pragma once

#include "Platform/values/Observation.h"
#include "Platform/world/World.h"

/// Tells all parts of this program that observe messages of this type. A message is a struct, named after what
/// has happened, and declared beside whoever posts it:
///
///     post(PersonalConfigReceived{uri});
template <class Message> void post(const Message &message)
{
    World::shared<Observers<Message>>().call(message);
}

/// The observer is called in a later turn of the loop, once for each message posted from now on. It takes the
/// message, or nothing:
///
///     signedOut_ = observe<UserDidLogout>([this] { forget(); });
template <class Message, class Observer> Observation observe(Observer observer)
{
    auto &observers = World::shared<Observers<Message>>();
    if constexpr (std::invocable<Observer>)
        return Observation(observers.add([observer](const Message &) mutable { observer(); }));
    else
        return Observation(observers.add(std::move(observer)));
}
