/*
 * Finds the device's address outside of the tunnel and keeps it in memory and in the defaults. A
 * detection races the service against the echo services, and asks the service once more when the
 * race yields nothing. Each answer ends in accept(), which looks at the tunnel and at the
 * infrastructure addresses only then, since both may change while a request is under way. A failed
 * detection leaves the last address in place; in memory, only forget() clears it.
 */
#include "TAVICore/network/ClientPublicIP.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/network/Address.h"
#include "Platform/process/Program.h"
#include "Platform/tasks/Timing.h"
#include "Platform/world/World.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/network/NetworkAPI.h"
#include "TAVICore/network/PublicIPv4.h"

namespace {

constexpr auto addressKey = "cachedPublicIP_v3";
constexpr auto infraKey = "vpn_infra_ips_v1";
constexpr auto lifetime = 1800s;
/// The start that the sources get whose answer nobody on the way can falsify.
constexpr auto headStart = 1.5s;

bool isVPNActive()
{
    return APIClient::shared().isVPNActiveProvider();
}

} // namespace

ClientPublicIP &ClientPublicIP::shared()
{
    return World::shared<ClientPublicIP>();
}

ClientPublicIP::ClientPublicIP() : vpnInfraIPs_(Defaults::standard().get(infraKey, QStringList()))
{
    // An empty stored list counts as none, so that the setting still applies.
    if (vpnInfraIPs_.isEmpty())
        vpnInfraIPs_ = Program::shared().settings.value("InfraIPs").toVariant().toStringList();
    Defaults::standard().removeAll({"cachedPublicIP", "cachedPublicIP_v2"});

    // Needs the list of infrastructure addresses filled above: a stored address that is on it is
    // deleted instead of taken up. lastDetectedAt_ stays empty here, so the first unforced
    // detectIfNeeded() asks anew even when an address was restored.
    if (const auto stored = cachedSnapshot(); stored && !vpnInfraIPs_.contains(*stored))
        ip_ = stored;
    else
        removeCachedSnapshot();
}

std::optional<QString> ClientPublicIP::cachedSnapshot()
{
    const auto stored = Defaults::standard().get<QString>(addressKey);
    // For IPv4 the range counts as well; an IPv6 address need only parse.
    return stored && (isPublicIPv4(*stored) || !parseIPv6(*stored).isNull()) ? stored : std::nullopt;
}

void ClientPublicIP::removeCachedSnapshot()
{
    Defaults::standard().remove(addressKey);
}

Task<> ClientPublicIP::detectIfNeeded(bool force)
{
    // Without an age the address counts as 1800 s old, and `>=` makes that due; at 1799 s nobody
    // is asked yet. Only accept() sets the time, so a failed detection is tried again at the next
    // call.
    if (isVPNActive())
        AppLogger::api.debug("ClientPublicIP: VPN active, skipping detection");
    else if (force || Clock::shared().ageOf(lastDetectedAt_).value_or(lifetime) >= lifetime)
        co_await detect();
}

Task<bool> ClientPublicIP::forceDetect()
{
    co_return !isVPNActive() && co_await detect();
}

void ClientPublicIP::forget()
{
    ip_.reset();
    // Without the time, the next unforced detectIfNeeded() asks at once instead of waiting out the
    // half hour.
    lastDetectedAt_.reset();
    removeCachedSnapshot();
}

Task<bool> ClientPublicIP::detect()
{
    AppLogger::api.info("ClientPublicIP: detecting through the service and the echo services");
    if (co_await raceSources())
        co_return true;
    // The race may have failed because the tunnel came up or the task was cancelled; another
    // request would then be pointless.
    if (co_await isCancelled() || isVPNActive())
        co_return false;
    if (co_await askBackend())
        co_return true;
    AppLogger::api.error("ClientPublicIP: could not detect public IP from any source");
    co_return false;
}

/// Ends with the first answer that is accepted, or when all have failed.
Task<bool> ClientPublicIP::raceSources()
{
    const QString hosts = "IPEchoHosts";
    // The service and the HTTPS source start at once. The two plain HTTP ones wait 1.5 s, so a
    // quick answer from the others settles the race before they are asked.
    const QList<Task<bool>> sources{
        askBackend(),
        probe(LookupClient::url("https", hosts, 0, "/json"), "query", 0s),
        probe(LookupClient::url("http", hosts, 0, "/json"), "query", headStart),
        probe(LookupClient::url("http", hosts, 1, "/?format=json"), "ip", headStart),
    };
    const Promise<bool> outcome;
    auto open = sources.size();
    // Declared after `open`, and therefore destroyed before it: the runners hold that count by
    // reference.
    TaskOwner runners(co_await runningTask());
    for (const auto &source : sources) {
        // Each failure lowers `open`, so with four sources the fourth failure finishes with false.
        // An accepted answer skips the decrement, which keeps the count above 0: no later failure
        // can then report that all have failed.
        runners.start([source, outcome, &open]() -> Task<> {
            if (const bool isAccepted = co_await source; isAccepted || --open == 0)
                outcome.finish(isAccepted);
        });
    }
    co_return (co_await outcome.unlessCancelled()).value_or(false);
}

Task<bool> ClientPublicIP::askBackend()
{
    try {
        if (const auto address = co_await api::fetchPublicIPStrict())
            co_return accept(*address, "tavione /ip-info");
        AppLogger::api.error("ClientPublicIP: backend /ip-info returned no usable IP");
    } catch (const std::exception &error) {
        AppLogger::api.error("ClientPublicIP: backend /ip-info failed: %s", error.what());
    }
    co_return false;
}

Task<bool> ClientPublicIP::probe(QString url, QString field, Seconds delay)
{
    if (url.isEmpty() || (delay > 0s && !co_await sleep(delay)))
        co_return false;
    const auto reply = co_await echoes_.get(url);
    if (!reply)
        co_return false;
    // A field that is missing or holds no text becomes an empty text, which the next check
    // refuses.
    const auto address = (*reply)[field].toString();
    if (!isPublicIPv4(address)) {
        AppLogger::api.error("ClientPublicIP: %s parse/validate failed", url);
    } else if (vpnInfraIPs_.contains(address)) {
        AppLogger::api.error("ClientPublicIP: %s returned VPN infra IP %s — request egressed through tunnel, dropping",
                             url, address);
    } else {
        co_return accept(address, url);
    }
    co_return false;
}

bool ClientPublicIP::accept(const QString &address, const QString &source)
{
    // Asked after the request, not before: a tunnel that came up meanwhile leaves open which way
    // the request went.
    if (isVPNActive() || vpnInfraIPs_.contains(address)) {
        AppLogger::api.error("ClientPublicIP: dropped %s from %s — %s", address, source,
                             isVPNActive() ? "VPN became active during detection (race)"
                                           : "matches VPN infra denylist");
        return false;
    }
    ip_ = address;
    lastDetectedAt_ = Clock::shared().now();
    Defaults::standard().set(addressKey, address);
    AppLogger::api.info("ClientPublicIP: detected %s via %s", address, source);
    return true;
}

Task<> ClientPublicIP::refreshInfraIPsFromBackend()
{
    try {
        const auto addresses = co_await api::fetchVpnInfraIPs();
        // An empty list would end the recognition of infrastructure addresses, so it never
        // replaces the one in use.
        if (addresses.isEmpty()) {
            AppLogger::api.debug("ClientPublicIP: backend returned empty VPN_INFRA_IPS, keeping cached/bundled");
            co_return;
        }
        vpnInfraIPs_ = addresses;
        Defaults::standard().set(infraKey, addresses);
        AppLogger::api.info("ClientPublicIP: VPN_INFRA_IPS refreshed from backend (%ld entries)", addresses.size());
    } catch (const std::exception &) {
        AppLogger::api.debug("ClientPublicIP: VPN_INFRA_IPS refresh failed, keeping cached/bundled");
    }
}
