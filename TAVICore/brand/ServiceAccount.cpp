/*
 * Reads the service account from the program's settings and builds the tunnel configuration that
 * uses it. The account exists only when a credential, at least one marker and at least one
 * endpoint are set. The markers work the other way round: they tell whether a given configuration
 * text belongs to the account.
 */
#include "TAVICore/brand/ServiceAccount.h"

#include "Platform/process/Program.h"
#include "TAVICore/catalogue/VPNEndpoint.h"

QString ServiceAccount::credential()
{
    return Program::shared().settings["ServiceAccount"].toString();
}

QStringList ServiceAccount::markers()
{
    auto markers = Program::shared().settings["ServiceAccountMarkers"].toVariant().toStringList();
    // An empty marker must go, since every text contains the empty string and each configuration
    // would then pass for the service account's.
    markers.removeAll(QString());
    return markers;
}

std::optional<QString> ServiceAccount::generationTag(const QString &config)
{
    const auto markers = ServiceAccount::markers();
    // The first marker takes precedence. With markers "ab" and "cd", a text with "ab-2" gives
    // "k2", one with "ab" alone "k1", and one with only "cd" "k3".
    if (!markers.isEmpty() && config.contains(markers[0]))
        return config.contains(markers[0] + "-2") ? "k2" : "k1";
    return markers.size() > 1 && config.contains(markers[1]) ? std::optional("k3") : std::nullopt;
}

bool ServiceAccount::exists()
{
    return !credential().isEmpty() && !markers().isEmpty() && !builtInServiceEndpoints().isEmpty();
}

std::optional<QString> ServiceAccount::backendAddress()
{
    const auto address = Program::shared().settings.value("ServiceAddress").toString();
    return address.isEmpty() ? std::nullopt : std::optional(address);
}

bool isServiceAccountConfig(const QString &config)
{
    return std::ranges::any_of(ServiceAccount::markers(), [&](const auto &marker) { return config.contains(marker); });
}

QList<VPNEndpoint> builtInServiceEndpoints()
{
    QList<VPNEndpoint> endpoints;
    for (const auto &each : Program::shared().settings.value("ServiceEndpoints").toArray()) {
        const auto endpoint = each.toObject();
        // Entries without a domain are skipped; a port that is missing or isn't a number becomes
        // 443.
        if (const auto domain = endpoint["domain"].toString(); !domain.isEmpty())
            endpoints << VPNEndpoint{domain, endpoint["port"].toInt(443)};
    }
    return endpoints;
}

QString serviceChannelConfig(const VPNEndpoint &endpoint)
{
    // One arg() call fills in the four values together, so a "%2" inside the credential isn't
    // taken for a placeholder.
    return QString("trusttunnel://%1@%2:%3?protocol=%4&has_ipv6=false#TaviLink")
        .arg(ServiceAccount::credential(), endpoint.domain, QString::number(endpoint.port), endpoint.protocol);
}

QString builtInServiceChannelConfig()
{
    // The check of exists() also guarantees that the list isn't empty, which first() requires.
    return ServiceAccount::exists() ? serviceChannelConfig(builtInServiceEndpoints().first()) : QString();
}
