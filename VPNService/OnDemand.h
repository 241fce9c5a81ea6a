#pragma once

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
    /// How often to look at what tells nobody of its change: the person's wish, and the keychain.
    static constexpr auto lookPeriod = 2s;

    OnDemand(ProfileStore &profiles, Tunnel &tunnel);

    void noteStartByProgram();
    void noteStopByProgram();
    void noteState(const TunnelState &state);
    /// Looks again, once the running call is through.
    void reconsider();

private:
    void noteEnd(const std::optional<VPNError> &error);
    void noteNetwork();
    void waitFor(std::optional<Timer> &wait, Seconds duration);
    void raiseIfDue();
    std::optional<StoredProfile> armedProfile();
    bool isWished() const;
    bool isKeychainOpen();

    ProfileStore &profiles_;
    Tunnel &tunnel_;
    bool hasRisen_ = false;
    bool wasKeychainOpen_ = false;
    Seconds nextPause_ = firstPause;
    /// Why the last start failed.
    std::optional<VPNError> failure_;
    std::optional<Timer> hold_;
    std::optional<Timer> pause_;
    std::optional<Timer> look_;
    Observation network_;
    Observers<> due_;
    Observation whenDue_;
};
