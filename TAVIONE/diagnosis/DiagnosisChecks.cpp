/*
 * Holds the ordered list of connection checks and the probes behind them, from the network itself
 * through the service and the node to the tunnel. A caller shows list(), then awaits run() for
 * each index on one object, which holds the node under test and what the locations check found.
 * Each probe ends in a finding that passes, fails or is skipped, or in an exception. The English
 * wording of some findings is matched by the diagnosis screen, so both must change together.
 */
#include "TAVIONE/diagnosis/DiagnosisChecks.h"

#include "Platform/network/Address.h"
#include "Platform/network/Datagram.h"
#include "Platform/network/HostAndPort.h"
#include "Platform/tasks/Timing.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/catalogue/VPNEndpoint.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/diagnosis/DiagnosticsAPI.h"
#include "TAVICore/hosts/APIHosts.h"
#include "TAVICore/hosts/CertificatePinningDelegate.h"
#include "TAVICore/hosts/DirectIPHTTPClient.h"
#include "TAVICore/tunnel/ProviderMessages.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVICore/tunnel/ZuriruRequests.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/traffic/TrafficCheck.h"
#include "TAVIONE/diagnosis/TargetProbes.h"
#include "TAVIONE/network/NetworkInfo.h"

namespace {

/// A wait whose end is a finding of its own must end before the probe does, which would count as a plain failure.
constexpr auto innerLimit = probeLimit - 1s;

// A tunnel that is re-establishing itself counts as up, so the checks that need it down are
// skipped then too.
bool isTunnelUp()
{
    const auto status = VPNManager::shared().profile().tunnelStatus();
    return status == TunnelStatus::connected || status == TunnelStatus::reasserting;
}

Task<Finding> network()
{
    // This asks for the system's view of the path and sends nothing.
    const bool leadsOut = Network::shared().path->isSatisfied();
    co_return leadsOut ? Finding::passed(NetworkInfo::kind()) : Finding::failure("no network");
}

Task<Finding> resolves(QString host)
{
    co_return Finding::passed((co_await Network::shared().resolve(host)).first().toString());
}

/// Tells nothing of who asks.
Request harmlessRequest()
{
    return {.url = BrandInfo::apiBaseURL() + "/subscription/plans"};
}

// An answer below 500 shows that the service was reached, even if it refused the request: 404
// passes, 502 fails.
Finding judge(const Response &response)
{
    const auto status = QString("HTTP %1").arg(response.status);
    return response.status < 500 ? Finding::passed(status) : Finding::failure(status);
}

Task<Finding> backend()
{
    // Redirects aren't followed, so the first answer is the one judged: a 302 passes as "HTTP
    // 302".
    Session session({.trust = CertificatePinningDelegate(), .followsRedirects = false});
    co_return judge(co_await session.send(harmlessRequest()));
}

Task<Finding> backendDirect()
{
    // The order is the preference, as the first address left is the one tried. If the transport
    // has none, the service account's address moves up.
    QStringList addresses{ZuriruTransport::directIP(), ServiceAccount::backendAddress().value_or(QString())};
    if (const auto known = SignedAPIHosts::shared().host(BrandInfo::apiHost()))
        addresses << known->ips;
    addresses.removeAll(QString());
    if (addresses.isEmpty())
        co_return Finding::skipped(textKey("diag_skip_no_address"));
    co_return judge(co_await DirectIPHTTPClient::shared().perform(harmlessRequest(), addresses.first(), probeLimit));
}

/// A configuration may name its node by an address, and keep the name for TLS apart.
QString serverNameOf(const QString &host)
{
    // Without a subscription the loop has nothing to go through, and the host serves as its own
    // TLS name.
    const auto own = SubscriptionStore::shared().getProtectedSubscription();
    for (const auto &link : own ? own->configStrings : QStringList()) {
        const auto config = TrustZuriruConfig::parse(link);
        const auto isHost = [&](const QString &address) { return HostAndPort::parse(address).host == host; };
        if (config && std::ranges::any_of(config->endpoint.addresses, isHost))
            return config->endpoint.hostname;
    }
    return host;
}

Task<Finding> takesDatagram(QString host, quint16 port)
{
    // The datagram is as large as the first packet of QUIC, which some networks single out.
    co_await sendDatagram(host, port, QByteArray(1200, '\0'), 1s, Route::OutsideTunnel);
    // No reply is looked at: the check passes if sending ended without an exception.
    co_return Finding::passed();
}

// The host is taken by value, because the coroutine may outlast the caller's temporary string.
Task<HTTPHead> askWithoutTLS(QString host)
{
    co_return co_await askFor(co_await Connection::open(host, DiagnosisChecks::plainPort), host, "/");
}

// Looks for a portal that answers in the service's place. The request goes without TLS, since a
// portal can't answer under the service's certificate.
Task<Finding> captive()
{
    constexpr int networkAuthenticationRequired = 511;
    try {
        const auto head = co_await withTimeout(innerLimit, askWithoutTLS(BrandInfo::apiHost()));
        // A redirect to one of the service's own hosts, for example to HTTPS, is no sign of a
        // portal.
        if (const auto host = hostOf(head.location); !host.isEmpty() && !APIHosts::isOwnHost(host))
            co_return Finding::failure("redirected to " + host);
        co_return head.status == networkAuthenticationRequired ? Finding::failure("HTTP 511") : Finding::passed();
    } catch (const ConnectionError &error) {
        // A portal would have answered.
        if (error.isSystem(ECONNREFUSED))
            co_return Finding::passed();
    } catch (const TimedOut &) {
    }
    // A timeout or any connection error but a refusal ends here, as it neither shows a portal nor
    // rules one out.
    co_return Finding::skipped(textKey("diag_skip_no_answer"));
}

// A network without public IPv6 is no fault, so the check is skipped, not failed.
Task<Finding> ipv6()
{
    const auto isPublic = [](const QHostAddress &address) {
        return address.protocol() == QHostAddress::IPv6Protocol && isPublicAddress(address.toString());
    };
    for (const auto &interface : Network::shared().interfaces()) {
        // A tunnel's address would say nothing about the network beneath it.
        if (interface.isActive && !interface.isTunnel && std::ranges::any_of(interface.addresses, isPublic))
            co_return Finding::passed();
    }
    co_return Finding::skipped(textKey("diag_skip_no_ipv6"));
}

Task<Finding> proxy()
{
    // Its value may hold a password.
    const auto variable = DiagnosisChecks::proxyVariable();
    co_return variable.isEmpty() ? Finding::passed() : Finding::failure(variable + " is set");
}

Task<Finding> tunnel()
{
    auto *connection = VPNManager::shared().profile().connection();
    if (!isTunnelUp()) {
        // If the tunnel went down with an error, that error ends the probe; without one, being
        // down is just a reason to skip.
        if (connection && connection->lastError())
            throw *connection->lastError();
        co_return Finding::skipped(textKey("diag_skip_zuriru_down"));
    }
    // The ping asks whether the tunnel's provider responds, and the traffic check below whether
    // data gets through. Each has a failure of its own.
    if (co_await connection->sendMessage(ProviderMessage::ping) != "pong")
        co_return Finding::failure("no answer");
    const auto traffic = co_await awaitTrafficCheck(innerLimit, 1, [connection] { return connection->traffic(); });
    co_return traffic.ok ? Finding::passed() : Finding::failure("no traffic");
}

} // namespace

struct DiagnosisChecks::Check {
    // The verdict's key ends in this name: "dns_node" leads to "diag_verdict_dns_node", so a new
    // check needs a text for it.
    QString name;
    QString titleKey;
    // A plain function pointer, so the lambdas can't capture; what they need comes through
    // `checks`.
    Task<Finding> (*probe)(DiagnosisChecks &checks);
    Seconds limit = probeLimit;
};

const QList<DiagnosisChecks::Check> &DiagnosisChecks::all()
{
    // The order matters twice: it gives the indexes that list() and run() share, and the verdict
    // names the first failure. So a check on which others depend, such as "network", stands before
    // them.
    static const QList<Check> checks{
        {"network", textKey("diag_check_network"), [](auto &) { return network(); }},
        {"dns_backend", textKey("diag_check_dns_backend"), [](auto &) { return resolves(BrandInfo::apiHost()); }},
        {"https_backend", textKey("diag_check_https_backend"), [](auto &) { return backend(); }},
        {"dns_node", textKey("diag_check_dns_node"), [](auto &it) { return it.atNode(resolves(it.node.host)); }},
        {"https_backend_direct", textKey("diag_check_https_backend_direct"), [](auto &) { return backendDirect(); }},
        {"tcp_node", textKey("diag_check_tcp_node"),
         [](auto &it) { return it.atNode(probeTCP(it.node.host, it.node.port)); }},
        {"tls_node", textKey("diag_check_tls_node"),
         [](auto &it) { return it.atNode(probeTLS(it.node.host, it.node.port, serverNameOf(it.node.host))); }},
        {"udp_node", textKey("diag_check_udp_node"),
         [](auto &it) { return it.atNode(takesDatagram(it.node.host, it.node.port)); }},
        {"captive", textKey("diag_check_captive"), [](auto &) { return captive(); }},
        {"ipv6", textKey("diag_check_ipv6"), [](auto &) { return ipv6(); }},
        {"proxy", textKey("diag_check_proxy"), [](auto &) { return proxy(); }},
        // The list and its probes have a limit each.
        {"locations", textKey("diag_check_locations"), [](auto &it) { return it.locations(); }, 2 * probeLimit + 1s},
        {"zuriru", textKey("diag_check_zuriru"), [](auto &) { return tunnel(); }},
    };
    return checks;
}

// The node is chosen once, so all node checks of a run test the same one. An empty list of
// endpoints gives a default value here, not an access out of range.
DiagnosisChecks::DiagnosisChecks() : node(ZuriruProbeTarget::resolve(builtInServiceEndpoints().value(0).domain, 443)) {}

QList<DiagnosticProbe> DiagnosisChecks::list()
{
    QList<DiagnosticProbe> probes;
    for (const auto &check : all())
        probes << DiagnosticProbe{check.name, check.titleKey};
    return probes;
}

// The index must be one from list(). The probe may refer to this object, which must therefore live
// until the task ends.
Task<Finding> DiagnosisChecks::run(qsizetype index)
{
    return measured(all()[index].probe(*this), all()[index].limit);
}

QString DiagnosisChecks::proxyVariable()
{
    for (const auto *name : {"https_proxy", "HTTPS_PROXY", "http_proxy", "HTTP_PROXY", "all_proxy", "ALL_PROXY"}) {
        // A variable that is set but empty counts as unset. If several are set, the first in this
        // order is named.
        if (!qEnvironmentVariableIsEmpty(name))
            return name;
    }
    return {};
}

// Wraps the checks of the node, so that they share the same reasons to skip. The probe is awaited
// only when the tunnel is down and a node is known.
Task<Finding> DiagnosisChecks::atNode(Task<Finding> probe) const
{
    if (isTunnelUp())
        co_return Finding::skipped(textKey("diag_skip_zuriru_up"));
    if (node.host.isEmpty())
        co_return Finding::skipped(textKey("diag_skip_no_node"));
    co_return co_await probe;
}

Task<Finding> DiagnosisChecks::locations()
{
    if (isTunnelUp())
        co_return Finding::skipped(textKey("diag_skip_zuriru_up"));
    // After a timeout this stays empty, which gives the origin "no_answer" below.
    DiagnosticTargetsAnswer answer;
    try {
        answer = co_await withTimeout(probeLimit, api::getDiagnosticTargets());
    } catch (const TimedOut &) {
    }
    // A list gives "service", a refusal with status 503 gives "http_503". The origin and the
    // results stay on the object, which is handed to the report's builder.
    targetsOrigin = answer.targets ? "service" : answer.status ? QString("http_%1").arg(answer.status) : "no_answer";
    if (answer.targets)
        targetResults = co_await probeTargets(*answer.targets);

    // Only "loc_tls" results that have an outcome are counted. With four tried, one reached passes
    // as "1/4", and none fails as "0/4".
    qsizetype tried = 0, reached = 0;
    for (const auto &result : std::as_const(targetResults)) {
        if (result.id == "loc_tls" && result.ok) {
            ++tried;
            reached += *result.ok;
        }
    }
    // With nothing tried, "0/0" would look like a failure of the locations.
    if (tried == 0)
        co_return Finding::skipped(textKey("diag_skip_no_targets"));
    const auto count = QString("%1/%2").arg(reached).arg(tried);
    co_return reached > 0 ? Finding::passed(count) : Finding::failure(count);
}
