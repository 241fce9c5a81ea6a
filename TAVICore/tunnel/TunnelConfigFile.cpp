#include "TAVICore/tunnel/TunnelConfigFile.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
#include "Platform/time/Clock.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVICore/tunnel/TunnelRecords.h"

using Members = QMap<QString, QString>;

static constexpr auto ownProtocol = "trusttunnel";
static constexpr auto writtenAtKey = "vpnAppConfigWrittenAt";

std::optional<QString> TunnelConfigFile::path()
{
    return AppGroup::file("vpn_config.json");
}

std::optional<TunnelConfigFile> TunnelConfigFile::read()
{
    const auto place = path();
    const auto members = place ? tryDecode<Members>(Files::read(*place).value_or("")) : std::nullopt;
    if (!members)
        return std::nullopt;
    TunnelConfigFile file{.protocol = members->value("protocol", ownProtocol)};
    if (members->contains("config"))
        file.config = members->value("config");
    for (const auto &route : members->value("routes").split(',')) {
        if (!route.trimmed().isEmpty())
            file.routes << route.trimmed();
    }
    return file;
}

bool TunnelConfigFile::write(const QString &config, const QStringList &routes)
{
    Members members{{"protocol", ownProtocol}, {"config", TrustZuriruConfig::strippingEntryCredentials(config)}};
    if (!routes.isEmpty() && isServiceAccountConfig(config))
        members.insert("routes", routes.join(','));
    const auto place = path();
    return place && Files::replace(*place, encode(members));
}

bool TunnelConfigFile::remove()
{
    const auto place = path();
    return place && Files::remove(*place);
}

double TunnelConfigFile::writtenByAppAt()
{
    return AppGroup::defaults().get(writtenAtKey, 0.0);
}

void TunnelConfigFile::noteWrittenByApp()
{
    // An assignment that was stored while the clock ran ahead would pass for the newer one.
    if (const auto pending = PendingAssignment::stored(); pending && pending->at > Clock::shared().now())
        PendingAssignment::dropIf(pending->config);
    AppGroup::defaults().set(writtenAtKey, Clock::shared().now());
}

QString appGroupZuriruConfig()
{
    const auto file = TunnelConfigFile::read();
    return file ? file->config.value_or("") : "";
}
