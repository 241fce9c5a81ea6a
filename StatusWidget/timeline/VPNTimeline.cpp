#include "StatusWidget/timeline/VPNTimeline.h"

#include "Platform/vpn/VPNClient.h"
#include "Platform/world/World.h"
#include "StatusWidget/control/TunnelSwitch.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVIWidgetCore/WidgetAppLog.h"
#include "TAVIWidgetCore/lookup/GeoFetcher.h"

namespace {

constexpr auto snapshotTrustWindow = 8s;
/// How long after a snapshot that was trusted the widget looks for itself.
constexpr auto verifyAfter = 30s;
constexpr auto refreshInterval = 1800s;
/// For so long after a change, traffic may still take the old way.
constexpr auto settleTime = 3s;

WidgetState stateOf(const VPNConnection *tunnel)
{
    if (!tunnel || !isActive(tunnel->status))
        return WidgetState::disconnected;
    const bool carriesThePerson = tunnel->status == TunnelStatus::connected && !isServiceChannelRestricted();
    return carriesThePerson ? WidgetState::connected : WidgetState::connecting;
}

} // namespace

VPNTimeline &VPNTimeline::shared()
{
    return World::shared<VPNTimeline>();
}

VPNTimeline::VPNTimeline()
{
    // A profile that comes or goes shows as a status.
    profiles_ = VPNClient::shared().observeStatus([this](const QString &, TunnelStatus status) {
        if (!tunnel_ || status == TunnelStatus::invalid)
            tasks_.start(findTunnel());
    });
    ask();
}

WidgetState VPNTimeline::state() const
{
    const auto announced = stateOf(snapshot_);
    // The application is connecting before a tunnel is, between two tunnels, and until one has carried traffic.
    return knowsTunnel_ && announced != WidgetState::connecting ? stateOf(tunnel_) : announced;
}

bool VPNTimeline::canSwitch() const
{
    // A tunnel outlives the session, and then no window of the application offers a switch.
    return tunnel_ && (isSignedIn_ || (isActive(tunnel_->status) && !isServiceChannelUp()));
}

std::optional<GeoResult> VPNTimeline::geo() const
{
    return snapshot_ ? snapshot_->geoWhile(state() == WidgetState::connected) : std::nullopt;
}

void VPNTimeline::ask()
{
    read();
    if (!tunnel_)
        tasks_.start(findTunnel());
    const auto age = snapshot_ ? ageOf(*snapshot_) : std::nullopt;
    if (age && *age < snapshotTrustWindow)
        nextAsk_ = Clock::shared().after(verifyAfter, [this] { ask(); });
    else
        refresh();
    publish();
}

void VPNTimeline::refresh()
{
    // What is under way may have left by another way.
    lookup_.endAll();
    lookup_.start(lookUp());
    isLookingUp_ = true;
    isSettling_ = false;
    publish();
}

Task<> VPNTimeline::findTunnel()
{
    VPNConnection *found = nullptr;
    try {
        found = co_await TunnelSwitch::find();
        retryPause_ = {};
    } catch (const VPNError &error) {
        WidgetAppLog::net.error("The VPN service doesn't answer: %s", error.what());
        retryPause_ = std::clamp<Seconds>(2 * retryPause_, 2s, 60s);
        retry_ = Clock::shared().after(retryPause_, [this] { tasks_.start(findTunnel()); });
    }
    knowsTunnel_ = true;
    if (std::exchange(tunnel_, found) != found) {
        const auto changed = [this](TunnelStatus) { tunnelChanged(); };
        status_ = found ? found->status.observe(changed, Published<TunnelStatus>::SkipFirst) : Observation();
    }
    publish();
}

void VPNTimeline::tunnelChanged()
{
    read();
    store(geo());
    lookup_.endAll();
    isLookingUp_ = false;
    isSettling_ = true;
    afterChange_ = Clock::shared().after(settleTime, [this] { refresh(); });
    publish();
}

Task<> VPNTimeline::lookUp()
{
    try {
        const auto geo = co_await GeoFetcher::fetch();
        read();
        store(geo);
        WidgetAppLog::geo.info("Timeline fetched IP: %s via %s", geo.primaryIP(), geo.providerID);
    } catch (const GeoError &error) {
        WidgetAppLog::geo.info("Timeline fetch failed: %s", error.what());
    }
    isLookingUp_ = false;
    nextAsk_ = Clock::shared().after(refreshInterval, [this] { ask(); });
    publish();
}

/// Without a file the widget keeps what it has looked up itself, but nothing of the account that has gone.
void VPNTimeline::read()
{
    const bool wasSignedIn = std::exchange(isSignedIn_, VPNWidgetSnapshot::exists());
    if (isSignedIn_ || wasSignedIn)
        snapshot_ = VPNWidgetSnapshot::load();
}

void VPNTimeline::store(const std::optional<GeoResult> &geo)
{
    if (stateOf(snapshot_) != WidgetState::connecting) {
        snapshot_ = {state() == WidgetState::connected, geo, Clock::shared().date()};
        saveIfSignedIn(*snapshot_);
    } else if (stateOf(tunnel_) != WidgetState::connected) {
        // What the application has announced stays, with its age: its connect goes on when a tunnel rises and falls. It
        // isn't written again, as the application may just be writing how that ended.
        snapshot_->geo = geo;
    }
}

void VPNTimeline::publish()
{
    if (stateOf(snapshot_) == WidgetState::connecting)
        expiry_ = Clock::shared().after(connectingLifetime - ageOf(*snapshot_).value_or(0s), [this] { refresh(); });
    Q_EMIT changed();
}
