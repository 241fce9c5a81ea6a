#pragma once

#include "Platform/tasks/Promise.h"
#include "Platform/vpn/VPNConnection.h"
#include "Platform/vpn/VPNProfile.h"

struct TunnelState;
struct VPNAnswer;
struct VPNRequest;

/// How every program reaches the session's VPN service, which keeps the brand's profiles and runs their
/// tunnels, one at a time. A test has one of its own (TestVPN).
///
///     auto profile = (co_await vpn.loadAll()).first();
///     profile.isOnDemandEnabled = true;
///     profile = co_await vpn.save(profile);
///     co_await vpn.connection(profile).start();
///
/// A call of the client or of a connection leaves when it is made, not when it is awaited, and calls take effect
/// in that order. Cancelling ends only the wait. Errors are VPNError.
class VPNClient {
public:
    static VPNClient &shared();
    virtual ~VPNClient() = default;

    /// Asks whether the service can start this extension, and throws its refusal. Nothing is started.
    Task<> activate(const QString &provider);

    /// The oldest first; their connections are up to date when this ends. Throws rather than answering with an
    /// empty list when the service can't say.
    Task<QList<VPNProfile>> loadAll();
    /// Writes the fields that this copy changed, and gives the profile as it now stands. The first profile needs
    /// the person's permission, which may take minutes; a refusal is configurationReadWriteFailed.
    Task<VPNProfile> save(const VPNProfile &profile);
    Task<VPNProfile> reload(const VPNProfile &profile);
    /// Stops its tunnel too.
    Task<> remove(const VPNProfile &profile);

    /// The same object for every copy of a profile.
    VPNConnection &connection(const VPNProfile &profile);
    /// Every change of any profile's status, with the profile's id.
    Observation observeStatus(std::function<void(const QString &profile, TunnelStatus status)> observer);
    /// Every start of the service. At login it may be late, and have left the first calls unanswered.
    Observation observeServiceStart(std::function<void()> observer);

protected:
    virtual void send(const VPNRequest &request, Promise<VPNAnswer> answer) = 0;
    void apply(const TunnelState &state);
    /// The service has gone, and its tunnel with it.
    void loseTunnels(const VPNError &error);
    void noteServiceStart() { serviceStarts_.call(); }

private:
    friend class VPNConnection;
    Task<VPNAnswer> call(const VPNRequest &request);
    Task<> order(const VPNRequest &request);
    VPNConnection &connectionOf(const QString &profile);

    std::map<QString, VPNConnection> connections_;
    Observers<QString, TunnelStatus> observers_;
    Observers<> serviceStarts_;
};
