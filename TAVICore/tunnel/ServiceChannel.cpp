#include "TAVICore/tunnel/ServiceChannel.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/network/HostAndPort.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/RoutingLists.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"

namespace {

/// So long after its beginning, a session that was cut no longer bars the next one.
constexpr auto staleAfter = 21600s;
/// Where the configuration lay before it moved to the keychain.
constexpr auto oldCacheKey = "personalConfigForOnDemand";

void beginSession()
{
    ServiceChannelMarks::update([](ServiceChannelMarks &marks) {
        // The application may have named the session, and left its beginning to us.
        if (marks.activatedAt > 0 || marks.sessionId.isEmpty())
            marks.sessionId = ServiceChannelMarks::newSessionId();
        marks.activatedAt = Clock::shared().now();
    });
}

} // namespace

bool isServiceChannelUp()
{
    return ServiceChannelMarks::stored().active || isServiceAccountConfig(appGroupZuriruConfig());
}

std::optional<qint64> serviceChannelUptime()
{
    const double since = ServiceChannelMarks::stored().activatedAt;
    return since > 0 ? std::optional(qint64(std::max(0.0, Clock::shared().now() - since))) : std::nullopt;
}

QStringList serviceChannelRoutes(const QString &config)
{
    const auto file = isServiceAccountConfig(config) ? TunnelConfigFile::read() : std::nullopt;
    return file ? file->routes : QStringList();
}

void restrictServiceChannel(const QStringList &routes, TrustZuriruConfig &config)
{
    config.tun.includedRoutes = routes;
    config.dnsUpstreams = RoutingLists::limitedDns();
    if (const QString host = routes.first().section('/', 0, 0); config.dnsUpstreams.isEmpty() && !host.isEmpty())
        config.dnsUpstreams << "tcp://" + HostAndPort{host, 53}.text();
    config.dnsFallbackUpstreams.clear();
}

bool isServiceChannelRestricted()
{
    return !serviceChannelRoutes(appGroupZuriruConfig()).isEmpty();
}

ServiceChannelCapVerdict serviceChannelCapCheck(const QString &config)
{
    if (!isServiceAccountConfig(config) && !isServiceChannelUp())
        return {};
    AppGroup::defaults().remove("vpnLimitedBackendCIDRs");

    const double since = ServiceChannelMarks::stored().activatedAt;
    const Seconds elapsed(Clock::shared().now() - since);
    if (since > 0 && elapsed >= 0s) {
        if (elapsed <= serviceChannelWindow)
            return {};
        if (const auto personal = cachedPersonalConfig())
            return {ServiceChannelCapVerdict::handOver, *personal};
        if (elapsed <= staleAfter)
            return {ServiceChannelCapVerdict::cut};
    }
    beginSession();
    return {};
}

bool handOverToPersonalConfig(const QString &config)
{
    if (!TunnelConfigFile::write(config))
        return false;
    ServiceChannelMarks::clear();
    return true;
}

void leaveServiceChannel()
{
    if (const auto personal = cachedPersonalConfig()) {
        handOverToPersonalConfig(*personal);
        return;
    }
    if (isServiceAccountConfig(appGroupZuriruConfig()))
        TunnelConfigFile::remove();
    ServiceChannelMarks::update([](ServiceChannelMarks &marks) { marks = {.activatedAt = marks.activatedAt}; });
}

std::optional<QString> cachedPersonalConfig()
{
    auto config = QString::fromUtf8(Keychain::shared().read(SharedAuthKeychain::personalConfig()).secret);
    if (config.isEmpty())
        config = AppGroup::defaults().get(oldCacheKey, QString());
    return isPersonalConfig(config) ? std::optional(config) : std::nullopt;
}

bool cachePersonalConfig(const QString &config)
{
    if (Keychain::shared().save(SharedAuthKeychain::personalConfig(), config.toUtf8()) != KeychainStatus::Done)
        return false;
    AppGroup::defaults().remove(oldCacheKey);
    return true;
}

bool removeCachedPersonalConfig()
{
    AppGroup::defaults().remove(oldCacheKey);
    return Keychain::shared().remove(SharedAuthKeychain::personalConfig()) != KeychainStatus::Unavailable;
}
