#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "VPNService/ProfileStore.h"
#include "VPNService/Tunnel.h"

/// Raises an armed profile's tunnel whenever it is down and a network is there, and knows all reasons to wait.
class OnDemand {
public:
    /// A program that stops a tunnel often means to start another, or to disarm it.
    static constexpr auto holdAfterStop = 60s;
    /// The pause doubles with every failed start.
    static constexpr auto firstPause = 1s;
    static constexpr auto longestPause = 60s;
    /// A tunnel that falls by itself before that is a failed start, too; its pause ends by then.
    static constexpr auto timeToStand = 30s;
    /// How often to look at what tells nobody of its change: the person's wish, and the keychain.
    static constexpr auto lookPeriod = 2s;

    OnDemand(ProfileStore &profiles, Tunnel &tunnel);

    void noteStartByProgram() { hold_.reset(); }
    void noteStopByProgram() { waitFor(hold_, holdAfterStop); }
    void noteState(const TunnelState &state);
    /// Looks again, once the running call is through.
    void reconsider();

private:
    void noteEnd(bool isFailure);
    void noteNetwork();
    void waitFor(std::optional<Timer> &wait, Seconds duration);
    void raiseIfDue();
    std::optional<StoredProfile> armedProfile();
    bool isWished() const;
    bool isKeychainOpen();

    ProfileStore &profiles_;
    Tunnel &tunnel_;
    /// The uptime at which the tunnel came up, if it did since its latest start.
    std::optional<Seconds> risenAt_;
    bool wasKeychainOpen_ = false;
    Seconds nextPause_ = firstPause;
    std::optional<Timer> hold_;
    std::optional<Timer> pause_;
    std::optional<Timer> look_;
    Observation network_;
    Observers<> due_;
    Observation whenDue_;
    Task<> opening_;
    TaskOwner tasks_;
};
