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

void OnDemand::noteState(const TunnelState &state)
{
    if (state.status == TunnelStatus::connecting) {
        risenAt_.reset();
        pause_.reset();
    } else if (state.status == TunnelStatus::connected) {
        risenAt_ = risenAt_.value_or(Clock::shared().uptime());
        // The wait for the keychain is for a login alone.
        wasKeychainOpen_ = true;
    } else if (state.status == TunnelStatus::disconnected) {
        noteEnd(state.lastError.has_value());
    }
}

void OnDemand::noteEnd(bool isFailure)
{
    const Seconds age = risenAt_ ? Clock::shared().uptime() - *risenAt_ : 0s;
    if (age >= timeToStand) {
        nextPause_ = firstPause;
    } else if (isFailure) {
        waitFor(pause_, risenAt_ ? std::min(nextPause_, timeToStand - age) : nextPause_);
        // On a full disk a start may be refused for a wish that the defaults don't show.
        if (isWished())
            nextPause_ = std::min<Seconds>(nextPause_ * 2, longestPause);
    }
    reconsider();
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
    const auto &error = tunnel_.state().lastError;
    if (!tunnel_.isDown() || hold_ || pause_ || (error && error->isFinal) || !Network::shared().path->isSatisfied())
        return;
    const auto profile = armedProfile();
    if (!profile)
        return;
    if (isWished() && isKeychainOpen())
        tunnel_.startAgain(*profile);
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
    const auto &error = tunnel_.state().lastError;
    const auto wish = error ? error->waitsFor : std::nullopt;
    return !wish || Defaults::suite(wish->suite).get(wish->key, true);
}

bool OnDemand::isKeychainOpen()
{
    if (wasKeychainOpen_ || opening_.isRunning())
        return wasKeychainOpen_;
    opening_ = tasks_.start([this]() -> Task<> {
        // Only an open one can say that it has no such item.
        const auto status = co_await Keychain::shared().open({{VPNBus::name(), "nobody"}}, Keychain::Asker::service);
        wasKeychainOpen_ |= status == KeychainStatus::Done;
        if (wasKeychainOpen_)
            reconsider();
    });
    return false;
}
