/*
 * Races two proofs that a tunnel carries traffic: an answer from the service, and enough inbound
 * bytes. Both loops write into one TrafficCheck owned by awaitTrafficCheck(), which stops them at
 * the time limit and adds the duration. Without a proof the check stays failed, but keeps what the
 * last answer said.
 */
#include "TAVIONE/connection/traffic/TrafficCheck.h"

#include "Platform/json/Json.h"
#include "Platform/tasks/Timing.h"
#include "TAVICore/connection/VPNConfigAPI.h"

QJsonObject TrafficCheck::fields() const
{
    QJsonObject fields{{"trafficCheck", ok ? "ok" : "timeout"}, {"trafficCheckMs", ms}, {"trafficTries", tries}};
    fields["trafficBy"] = toJson(by);
    fields["trafficLimitSec"] = toJson(limitSec);
    fields["trafficNet"] = toJson(net);
    fields["trafficStatus"] = toJson(status);
    fields["trafficViaZuriru"] = toJson(viaZuriru);
    return fields;
}

static constexpr auto lookAgainAfter = 250ms;

/// Ends with the first answer that did not go past the tunnel, and notes in `check` how far it came.
static Task<> watchAliveReplies(TrafficCheck *check)
{
    do {
        // Counted before the request, so that tries which throw are included.
        ++check->tries;
        try {
            const auto answer = co_await api::vpnAlive();
            check->status = answer.status;
            check->viaZuriru = answer.viaZuriru;
            // An answer that doesn't say which way it came is accepted; only an explicit false
            // keeps the loop asking.
            if (answer.viaZuriru != false) {
                check->ok = true;
                check->by = "alive";
                co_return;
            }
        } catch (const std::exception &) {
            // The tunnel may not be ready yet.
        }
    } while (co_await sleep(lookAgainAfter));
}

static Task<> watchReceivedBytes(TrafficCheck *check, qint64 minBytes,
                                 std::function<Task<std::optional<TunnelTraffic>>()> read)
{
    std::optional<qint64> base;
    do {
        const auto traffic = co_await read();
        // In this loop, continue goes to the condition, so the pause is kept after a failed read
        // too.
        if (!traffic)
            continue;
        const auto count = qint64(traffic->receivedBytes);
        // The lowest count seen is the base. With a minimum of 1000, counts of 5000, 200 and 1300
        // make a base of 200 and a proof of 1100.
        base = std::min(count, base.value_or(count));
        if (count - *base >= minBytes) {
            *check = {.ok = true, .by = "bytes"};
            co_return;
        }
    } while (co_await sleep(lookAgainAfter));
}

Task<TrafficCheck> awaitTrafficCheck(Seconds limit, qint64 minBytes,
                                     std::function<Task<std::optional<TunnelTraffic>>()> traffic)
{
    const auto start = Clock::shared().uptime();
    TrafficCheck check;
    try {
        co_await withTimeout(limit,
                             race<void>({watchAliveReplies(&check), watchReceivedBytes(&check, minBytes, traffic)}));
    } catch (const TimedOut &) {
    } catch (const TaskCancelled &) {
    }
    // Set last, as a proof by bytes replaces the whole check and with it the tries and the status.
    check.ms = qint64((Clock::shared().uptime() - start) / 1ms);
    co_return check;
}
