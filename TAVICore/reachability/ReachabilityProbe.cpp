/*
 * Sends one request and turns its outcome into a verdict. Without a network it first waits, then
 * sends in either case; a failure is judged by the network's present state and only then by the
 * error's code.
 */
#include "TAVICore/reachability/ReachabilityProbe.h"

#include "Platform/http/Session.h"
#include "Platform/network/Network.h"
#include "Platform/tasks/Timing.h"
#include "TAVICore/hosts/APIHosts.h"

ReachabilityVerdict ReachabilityProbe::classify(const std::exception_ptr &error)
{
    // An error of another type counts as Other, and so as unreachable.
    const auto known = errorAs<URLError>(error);
    switch (known ? known->code : URLError::Other) {
    case URLError::NotConnectedToInternet:
    case URLError::NetworkConnectionLost:
    case URLError::InternationalRoamingOff:
    case URLError::CallIsActive:
    case URLError::DataNotAllowed:
    // A probe that was stopped says nothing against the service.
    case URLError::Cancelled:
        return ReachabilityVerdict::noNetwork;
    default:
        return ReachabilityVerdict::unreachable;
    }
}

static Task<> waitForNetwork(Seconds limit)
{
    Promise<> usable;
    const auto follow = Network::shared().path.observe([usable](const NetworkPath &path) {
        if (path.isSatisfied())
            usable.finish();
    });
    // Running out of time is no failure here: the probe goes on and lets the request decide.
    try {
        co_await withTimeout(limit, [usable]() -> Task<> { co_await usable.unlessCancelled(); });
    } catch (const TimedOut &) {
    }
}

Task<ReachabilityVerdict> ReachabilityProbe::probe(QString url, Seconds timeout, Seconds pathWait, QString method)
{
    if (!Network::shared().path->isSatisfied())
        co_await waitForNetwork(pathWait);
    // A redirect is already an answer from the host that was asked; following it would test
    // another one.
    Session session({.idleLimit = timeout, .totalLimit = timeout, .followsRedirects = false});
    try {
        co_await session.send({.method = method, .url = url});
        APIHosts::shared().noteAnswered(hostOf(url));
        co_return ReachabilityVerdict::reachable;
    } catch (...) {
        // The path is read again, since the network may have gone during the request. A timeout
        // then means no network, not a silent service.
        co_return Network::shared().path->isSatisfied() ? classify(std::current_exception())
                                                        : ReachabilityVerdict::noNetwork;
    }
}
