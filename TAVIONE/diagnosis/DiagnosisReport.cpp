/*
 * Gathers what one finished diagnosis has to say into a single payload for the service.
 * diagnosisReport takes the probes and the checks object from its caller and reads the rest from
 * shared objects, with one helper each for the network, the tunnel and a single probe. Those facts
 * are read while the report is built, not while the probes ran, so the call belongs directly after
 * the last check. Facts that can't be had are left at their defaults and don't stop the report.
 */
#include "TAVIONE/diagnosis/DiagnosisReport.h"

#include "Platform/network/HostAndPort.h"
#include "Platform/process/Program.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVICore/network/ClientPublicIP.h"
#include "TAVICore/network/PublicIPGeoCache.h"
#include "TAVICore/tunnel/ZuriruFailRecord.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/diagnosis/DiagnosisChecks.h"
#include "TAVIONE/network/NetworkInfo.h"

#include <QGuiApplication>
#include <QScreen>

namespace {

QStringList localAddresses()
{
    QStringList addresses;
    for (const auto &interface : Network::shared().interfaces()) {
        for (const auto &address : interface.addresses) {
            if (interface.isActive && !address.isLoopback() && !address.isLinkLocal())
                addresses << address.toString();
        }
    }
    return addresses;
}

DiagnosticsPayload::Net netFacts()
{
    const NetworkPath &path = Network::shared().path;
    DiagnosticsPayload::Net net{.type = NetworkInfo::kind(),
                                .expensive = path.isExpensive,
                                .ipv6 = path.supportsIPv6,
                                .proxyConfigured = !DiagnosisChecks::proxyVariable().isEmpty(),
                                .appBuild = Program::shared().build,
                                .language = LocalizationManager::shared().apiLanguageCode(),
                                .publicIP = ClientPublicIP::cachedSnapshot(),
                                .localIPs = localAddresses()};
    // The place comes from the cache alone. With nothing cached, country and city stay unset.
    if (const auto place = PublicIPGeoCache::shared().cached()) {
        net.geoCountry = place->country;
        net.geoCity = place->city;
    }
    // Qt returns null when no screen is connected, and the field then stays unset. The ratio is
    // rounded to a whole number: 1920 by 1080 at 1.5 becomes "1920x1080@2".
    if (const auto *screen = QGuiApplication::primaryScreen()) {
        const auto size = screen->size();
        net.screen = QString("%1x%2@%3").arg(size.width()).arg(size.height()).arg(qRound(screen->devicePixelRatio()));
    }
    return net;
}

DiagnosticsPayload::Zuriru tunnelFacts(const ZuriruProbeTarget &node)
{
    const auto &manager = VPNManager::shared();
    DiagnosticsPayload::Zuriru tunnel{.state = manager.status->label(),
                                      .onServiceChannel = manager.isOnServiceChannel()};
    if (const auto failure = ZuriruFailRecord::last())
        tunnel.lastError = failure->reason;
    // Port and source describe the host, so without a host both node fields stay unset.
    if (!node.host.isEmpty()) {
        tunnel.node = HostAndPort{node.host, node.port}.text();
        tunnel.nodeSource = node.source;
    }
    return tunnel;
}

// A check that doesn't apply is sent with ok false, the key of its reason as the error, and
// skipped set. Only skipped tells it from a real failure. A probe without a measured time is sent
// with 0 ms.
DiagnosticsPayload::Probe reported(const DiagnosticProbe &probe)
{
    DiagnosticsPayload::Probe result{probe.name, probe.state == DiagnosticProbe::ok, probe.ms.value_or(0)};
    if (!result.ok)
        result.error = probe.detail;
    if (probe.state == DiagnosticProbe::notApplicable)
        result.skipped = true;
    return result;
}

} // namespace

DiagnosticsPayload diagnosisReport(const DiagnosisChecks &checks, const QList<DiagnosticProbe> &probes,
                                   const QDateTime &start)
{
    const auto &program = Program::shared();
    // Braced initialisers run in the order written, so the finish time is taken after the network
    // and tunnel facts have been collected.
    DiagnosticsPayload report{.deviceId = SharedAuthKeychain::getOrCreateDeviceId(),
                              .appVersion = program.version,
                              .osVersion = program.osVersion,
                              .model = program.machineModel,
                              // What the service has always been told here.
                              .platform = "ios",
                              .net = netFacts(),
                              .zuriru = tunnelFacts(checks.node),
                              .startedAt = start.toString(Qt::ISODate),
                              .finishedAt = Clock::shared().date().toString(Qt::ISODate),
                              .probesV2 = checks.targetResults};
    report.net.v2Targets = checks.targetsOrigin;
    std::ranges::transform(probes, std::back_inserter(report.probes), reported);
    return report;
}
