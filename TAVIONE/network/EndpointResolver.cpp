/*
 * Searches for a reachable server in stages, from the cheapest to the widest: the last good one,
 * the stored and built-in ones, then a freshly fetched list. Each search tries TLS handshakes on
 * the whole list before it settles for plain TCP connections. The list, its time of fetching and
 * the last good server are kept in Defaults, so they carry over from one resolve() to the next.
 */
#include "TAVIONE/network/EndpointResolver.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/tasks/Timing.h"
#include "Platform/tls/Connection.h"
#include "Platform/world/World.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/catalogue/CatalogueAPI.h"
#include "TAVICore/hosts/APIHostsMirror.h"
#include "TAVICore/log/AppLogger.h"

namespace {

constexpr auto lastGoodKey = "vpnEndpoints.lastGood";
constexpr auto listKey = "vpnEndpoints.list";
constexpr auto fetchedAtKey = "vpnEndpoints.fetchedAt";

constexpr auto listLifetime = 24h;
constexpr auto probeLimit = 3s;
constexpr auto listWait = 5s;
constexpr auto mirrorInterval = 1h;

enum class Depth { Handshake, TCP };

template <class T> std::optional<T> stored(const char *key)
{
    return tryDecode<T>(Defaults::standard().get<QByteArray>(key, {}));
}

Task<bool> answers(VPNEndpoint endpoint, Depth depth, Seconds timeout)
{
    // Left empty for Depth::TCP, so that the connection is opened without a handshake.
    std::optional<TLSOptions> tls;
    if (depth == Depth::Handshake)
        tls = {.serverName = endpoint.domain, .protocols = {"h2", "http/1.1"}};
    try {
        co_await withTimeout(timeout,
                             Connection::open(endpoint.domain, quint16(endpoint.port), tls, Route::OutsideTunnel));
        co_return true;
    } catch (const ConnectionError &) {
    } catch (const TimedOut &) {
    }
    co_return false;
}

Task<std::optional<VPNEndpoint>> firstToAnswer(QList<VPNEndpoint> waiting, qsizetype atOnce, Depth depth)
{
    qsizetype open = std::min(atOnce, waiting.size());
    // With no probe started, nothing would ever finish the promise awaited below.
    if (open == 0)
        co_return std::nullopt;
    const Promise<std::optional<VPNEndpoint>> first;
    TaskOwner probes(co_await runningTask());
    for (qsizetype i = 0; i < open; ++i) {
        probes.start([&]() -> Task<> {
            // The probes draw from one shared list: with five servers and two at once, the third
            // is tried when one of the first two fails. Once a server has answered, no new ones
            // are taken.
            while (!waiting.isEmpty() && !first.isDone()) {
                const auto endpoint = waiting.takeFirst();
                if (co_await answers(endpoint, depth, probeLimit))
                    first.finish(endpoint);
            }
            // The last probe to end reports that nothing was found. It does so after a success as
            // well, so the promise must keep its first result.
            if (--open == 0)
                first.finish(std::nullopt);
        });
    }
    co_return co_await first;
}

Task<std::optional<VPNEndpoint>> search(VPNEndpointsResponse list)
{
    // A count that is missing or not positive means that all servers are probed at once.
    const auto atOnce = list.parallelProbeCount > 0 ? *list.parallelProbeCount : list.endpoints.size();
    if (const auto found = co_await firstToAnswer(list.endpoints, atOnce, Depth::Handshake))
        co_return found;
    co_return co_await firstToAnswer(list.endpoints, atOnce, Depth::TCP);
}

Task<VPNEndpointsResponse> fetchList()
{
    try {
        const auto list = co_await withTimeout(listWait, api::fetchVPNEndpoints());
        Defaults::standard().set(listKey, encode(list));
        Defaults::standard().set(fetchedAtKey, Clock::shared().now());
        co_return list;
    } catch (...) {
        AppLogger::vpn.info("Endpoint list not refreshed: %s", std::current_exception());
    }
    // The handler above catches a cancellation as well, so it is raised again here; C++ doesn't
    // allow co_await inside a handler. After other failures the caller gets an empty list, and the
    // stored one stays as it was.
    if (co_await isCancelled())
        throw TaskCancelled();
    co_return VPNEndpointsResponse();
}

} // namespace

EndpointResolver &EndpointResolver::shared()
{
    return World::shared<EndpointResolver>();
}

Task<std::optional<VPNEndpoint>> EndpointResolver::resolve()
{
    if (const auto last = stored<VPNEndpoint>(lastGoodKey); last && co_await probe(*last, probeLimit))
        co_return last;

    auto known = stored<VPNEndpointsResponse>(listKey).value_or(VPNEndpointsResponse());
    // Built-in servers go behind the stored ones, without duplicates, so there is something to try
    // before any list has been fetched.
    for (const auto &endpoint : builtInServiceEndpoints()) {
        if (!known.endpoints.contains(endpoint))
            known.endpoints << endpoint;
    }
    auto found = co_await search(known);
    if (!found) {
        auto named = co_await fetchList();
        // Those servers have just failed. If the service names no others, the search gets an empty
        // list and finds nothing.
        named.endpoints.removeIf([&](const VPNEndpoint &endpoint) { return known.endpoints.contains(endpoint); });
        found = co_await search(named);
    }
    if (found)
        Defaults::standard().set(lastGoodKey, encode(*found));
    else
        start(APIHostsMirror::shared().refresh(mirrorInterval));
    co_return found;
}

Task<bool> EndpointResolver::probe(VPNEndpoint endpoint, Seconds timeout)
{
    return answers(std::move(endpoint), Depth::Handshake, timeout);
}

Task<> EndpointResolver::refreshDynamicEndpoints()
{
    // An age that can't be told counts as a full day, so the list is fetched.
    if (Clock::shared().ageOf(Defaults::standard().get(fetchedAtKey, 0.0)).value_or(listLifetime) >= listLifetime)
        co_await fetchList();
}
