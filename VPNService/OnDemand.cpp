#include "VPNService/OnDemand.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/keychain/Keychain.h"
#include "Platform/network/Network.h"

OnDemand::OnDemand(ProfileStore &profiles, Tunnel &tunnel)
    : profiles_(profiles),
      tunnel_(tunnel),
      network_(Network::shared().path.observe([this](const NetworkPath &) { noteNetwork(); })),
      whenDue_(due_.add([this] { raiseIfDue(); }))
{
}

void OnDemand::noteStartByProgram()
{
    hold_.reset();
    failure_.reset();
}

void OnDemand::noteStopByProgram()
{
    waitFor(hold_, holdAfterStop);
}

void OnDemand::noteState(const TunnelState &state)
{
    if (state.status == TunnelStatus::connecting) {
        hasRisen_ = false;
    } else if (state.status == TunnelStatus::connected) {
        // The wait for the keychain is for a login alone.
        hasRisen_ = wasKeychainOpen_ = true;
        nextPause_ = firstPause;
        pause_.reset();
    } else if (state.status == TunnelStatus::disconnected) {
        noteEnd(state.lastError);
    }
}

void OnDemand::noteEnd(const std::optional<VPNError> &error)
{
    failure_ = hasRisen_ ? std::nullopt : error;
    if (hasRisen_)
        return reconsider();
    waitFor(pause_, nextPause_);
    // On a full disk a start may be refused for a wish that the defaults don't show.
    if (error && isWished())
        nextPause_ = std::min<Seconds>(nextPause_ * 2, longestPause);
}

/// What has failed on one network says nothing of the next.
void OnDemand::noteNetwork()
{
    nextPause_ = firstPause;
    pause_.reset();
    reconsider();
}

void OnDemand::reconsider()
{
    due_.call();
}

void OnDemand::waitFor(std::optional<Timer> &wait, Seconds duration)
{
    wait = Clock::shared().after(duration, [this, &wait] {
        reconsider();
        wait.reset();
    });
}

void OnDemand::raiseIfDue()
{
    if (!tunnel_.isDown() || hold_ || pause_ || (failure_ && failure_->isFinal)
        || !Network::shared().path->isSatisfied())
        return;
    const auto profile = armedProfile();
    if (!profile)
        return;
    if (isWished() && isKeychainOpen())
        tunnel_.start(*profile, std::nullopt);
    else
        waitFor(look_, lookPeriod);
}

std::optional<StoredProfile> OnDemand::armedProfile()
{
    try {
        for (const auto &profile : profiles_.all()) {
            if (profile.settings.isEnabled && profile.settings.isOnDemandEnabled)
                return profile;
        }
    } catch (const VPNError &) {
        waitFor(look_, longestPause);
    }
    return std::nullopt;
}

bool OnDemand::isWished() const
{
    const auto wish = failure_ ? failure_->waitsFor : std::nullopt;
    return !wish || Defaults::suite(wish->suite).get(wish->key, true);
}

bool OnDemand::isKeychainOpen()
{
    // Only an open one can say that it has no such item.
    wasKeychainOpen_ =
        wasKeychainOpen_ || Keychain::shared().read({VPNBus::name(), "nobody"}).status != KeychainStatus::Unavailable;
    return wasKeychainOpen_;
}
