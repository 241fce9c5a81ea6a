#include "TAVIONE/connection/flow/EngineProfile.h"

#include "Platform/vpn/VPNClient.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVIONE/network/NetworkInfo.h"

static TrustZuriruStatus stateOf(TunnelStatus status)
{
    switch (status) {
    case TunnelStatus::connecting:
        return TrustZuriruStatus::connecting;
    case TunnelStatus::connected:
        return TrustZuriruStatus::connected;
    case TunnelStatus::reasserting:
        return TrustZuriruStatus::reconnecting;
    case TunnelStatus::disconnecting:
        return TrustZuriruStatus::disconnecting;
    case TunnelStatus::invalid:
    case TunnelStatus::disconnected:
        return TrustZuriruStatus::disconnected;
    }
}

EngineProfile::EngineProfile(Report report, bool isReplacement)
    : report_(std::move(report)), isFollowing_(!isReplacement)
{
    statuses_ = VPNClient::shared().observeStatus([this](const QString &profile, TunnelStatus status) {
        auto &connection = VPNClient::shared().connection(VPNProfile(profile, {}));
        // Only one tunnel runs at a time: the end of another profile's, a leftover being removed, is no news.
        if (isActive(status) || !connection_ || !isActive(connection_->status))
            connection_ = &connection;
        if (connection_ != &connection)
            return;
        NetworkInfo::shared().ownDevice = connection.deviceName();
        if (status == TunnelStatus::connecting) {
            isFollowing_ = true;
            hasStarted_ = false;
        }
        if (isFollowing_)
            report_(stateOf(status));
    });
}

Task<> EngineProfile::start(ProfileDocument document)
{
    auto &vpn = VPNClient::shared();
    const auto profiles = co_await vpn.loadAll();
    if (profiles.isEmpty())
        throw VPNError(VPNError::configurationInvalid, "The VPN profile is gone");
    // After a sign-out the profile must stay empty.
    if (co_await isCancelled())
        throw TaskCancelled();
    const auto &provider = BrandConfig::current().zuriruBundleID;
    const auto ours = std::ranges::find(profiles, provider, &VPNProfile::provider);
    // A profile that an older version has left may name another extension.
    auto profile = ours == profiles.end() ? profiles.first() : *ours;
    profile.provider = provider;
    profile.configuration["protocol"] = "trusttunnel";
    document.storeIn(profile.configuration);
    profile.isEnabled = true;
    connection_ = &vpn.connection(co_await vpn.save(profile));
    if (co_await isCancelled())
        throw TaskCancelled();

    // The service waits for the end of an old tunnel, which is not this start's.
    isFollowing_ = false;
    report_(TrustZuriruStatus::disconnected);
    hasStarted_ = true;
    // Options, even empty ones, tell the extension that the start is the application's.
    co_await connection_->start(TunnelOptions(std::in_place));
    if (!isActive(connection_->status))
        co_return;
    // A tunnel that somebody else has just raised is kept, and doesn't begin anew.
    hasStarted_ = false;
    if (!std::exchange(isFollowing_, true))
        report_(stateOf(connection_->status));
}

bool EngineProfile::stop()
{
    if (!connection_ || !(std::exchange(hasStarted_, false) || isActive(connection_->status)))
        return false;
    connection_->stop();
    return true;
}
