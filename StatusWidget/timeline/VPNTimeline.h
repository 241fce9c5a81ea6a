#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "StatusWidget/timeline/WidgetState.h"
#include "TAVICore/widget/WidgetReloads.h"
#include "TAVIWidgetCore/lookup/NetworkChangeMonitor.h"

#include <QObject>

class VPNConnection;

/// What the widget knows, and when it asks again. The state is the tunnel's own, as the VPN service signals it, unless
/// the application is connecting; the place is the snapshot's while that is fresh, and else looked up.
class VPNTimeline : public QObject {
    Q_OBJECT
public:
    static VPNTimeline &shared();
    VPNTimeline();

    WidgetState state() const;
    std::optional<GeoResult> geo() const;
    /// The application has made its profile, and somebody is signed in or still has their tunnel up.
    bool canSwitch() const;
    bool isLookingUp() const { return isLookingUp_; }
    /// A lookup runs, or follows as soon as the tunnel's change has settled.
    bool expectsPlace() const { return isLookingUp_ || isSettling_; }

    /// Reads the snapshot, and looks the place up unless it is fresh.
    void ask();
    /// Looks it up in any case.
    void refresh();

Q_SIGNALS:
    void changed();

private:
    Task<> findTunnel();
    void tunnelChanged();
    Task<> lookUp();
    void read();
    void store(const std::optional<GeoResult> &geo);
    void publish();

    std::optional<VPNWidgetSnapshot> snapshot_;
    bool isSignedIn_ = false;
    /// True once the VPN service has been asked.
    bool knowsTunnel_ = false;
    VPNConnection *tunnel_ = nullptr;
    bool isLookingUp_ = false;
    bool isSettling_ = false;
    /// How long to wait before a VPN service that didn't answer is asked again; it grows with each silence.
    Seconds retryPause_{};

    Timer nextAsk_;
    Timer afterChange_;
    Timer expiry_;
    Timer retry_;
    Observation status_;
    Observation profiles_;
    WidgetReloads reloads_{[this] { ask(); }};
    NetworkChangeMonitor network_{[this] { ask(); }};
    TaskOwner lookup_;
    TaskOwner tasks_;
};
