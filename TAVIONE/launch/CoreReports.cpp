/*
 * Connects the core's hooks to the event queue, so that anomalies, offered documents and the
 * results of hosts become events. Single results and races share reportHost(), which adds the
 * version of the current hosts document.
 */
#include "TAVIONE/launch/CoreReports.h"

#include "TAVICore/catalogue/SignedVPNEntries.h"
#include "TAVICore/events/AnomalyReporter.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/hosts/APIHosts.h"

namespace {

void reportAnomaly(const QString &name, const AnomalyReporter::Fields &fields)
{
    QJsonObject context;
    for (const auto &[key, value] : fields.asKeyValueRange())
        context[key] = value;
    ClientEventQueue::shared().track({.event = "state_conflict", .result = name, .context = context});
}

auto offerReporter(QJsonObject facts)
{
    return [facts](const QString &source, std::optional<qint64> version, std::optional<Rejection> why) {
        // Each call works on its own copy of the facts, so a version from one offer can't turn up
        // in the next.
        auto context = facts;
        if (version)
            context["v"] = *version;
        ClientEventQueue::shared().track(
            {.event = "api_hosts_doc", .reason = why ? textOf(*why) : "taken", .detail = source, .context = context});
    };
}

void reportHost(const QString &host, const QString &outcome, QJsonObject context)
{
    const auto document = SignedAPIHosts::shared().current();
    // 0 stands for having no document.
    context["v"] = document ? document->v : 0;
    ClientEventQueue::shared().track(
        {.event = "api_host_result", .reason = outcome, .detail = host, .context = context});
}

QJsonObject wayTo(const APIHosts::Endpoint &endpoint, const QString &tls)
{
    // An endpoint without an address is reached by its name, and then no "ip" is added.
    QJsonObject way{{"path", endpoint.ip.isEmpty() ? "name" : "ip"}, {"tls", tls}};
    if (!endpoint.ip.isEmpty())
        way["ip"] = endpoint.ip;
    return way;
}

void reportResult(const APIHosts::Endpoint &endpoint, const QString &outcome, const QString &tls)
{
    auto context = wayTo(endpoint, tls);
    context["source"] = SignedAPIHosts::shared().sourceOf(endpoint.host);
    reportHost(endpoint.host, outcome, context);
}

void reportRace(const APIHosts::RaceReport &race)
{
    const auto &winner = race.winner;
    // A race without a winner starts from an empty context, with neither path nor TLS version, and
    // is reported below as "race_none" with "timeout".
    auto context =
        winner ? wayTo(*winner, APIHosts::shared().needsShortHello(winner->host) ? "1.2" : "1.3") : QJsonObject();
    context["phase"] = "race";
    context["ms"] = race.ms;
    context["tried"] = race.tried;
    context["tls12"] = race.shortHello;
    // At most the first 16 failures are listed, which bounds the size of the event.
    context["fails"] = race.fails.mid(0, 16).join(',');
    reportHost(winner ? winner->host : "race_none", winner ? "ok" : "timeout", context);
}

} // namespace

void installCoreReports()
{
    AnomalyReporter::shared().sink = reportAnomaly;
    SignedAPIHosts::shared().onOffer = offerReporter({});
    // Both kinds of document send the same event; the "doc" field tells the entries from the
    // hosts.
    SignedVPNEntries::shared().onOffer = offerReporter({{"doc", "vpn_entries"}});
    APIHosts::shared().onResult = reportResult;
    APIHosts::shared().onRace = reportRace;
}
