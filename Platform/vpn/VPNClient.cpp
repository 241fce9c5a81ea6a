/*
 * Turns calls into requests for send(), and the answers into profiles or a thrown VPNError. The
 * small coroutines at the top unwrap an answer that is already on its way. In the other direction
 * apply() and loseTunnels() bring the connections, kept by profile id, up to date and then tell
 * the observers.
 */
#include "Platform/vpn/VPNClient.h"

#include "Platform/texts/Texts.h"
#include "Platform/vpn/BusVPNClient.h"
#include "Platform/vpn/VPNMessages.h"
#include "Platform/world/World.h"

namespace {

using Operation = VPNRequest::Operation;

Task<QList<VPNProfile>> profilesOf(Task<VPNAnswer> call)
{
    const auto answer = co_await call;
    QList<VPNProfile> profiles;
    for (const auto &stored : answer.profiles)
        profiles << stored.copy();
    co_return profiles;
}

Task<VPNProfile> profileOf(Task<VPNAnswer> call)
{
    // value(0) gives a default-made element for an empty list, where at(0) would be out of range.
    co_return (co_await call).profiles.value(0).copy();
}

// Turns an error in the answer into an exception, so callers further up handle successful answers
// alone.
Task<VPNAnswer> unlessRefused(Promise<VPNAnswer> answered)
{
    const auto answer = co_await answered;
    if (answer.error)
        throw *answer.error;
    co_return answer;
}

Task<> endOf(Task<VPNAnswer> call)
{
    co_await call;
}

} // namespace

VPNClient &VPNClient::shared()
{
    return World::shared<VPNClient, BusVPNClient>();
}

Task<> VPNClient::activate(const QString &provider)
{
    return order({.operation = Operation::activate, .provider = provider});
}

Task<QList<VPNProfile>> VPNClient::loadAll()
{
    return profilesOf(call({Operation::loadAll}));
}

Task<VPNProfile> VPNClient::save(const VPNProfile &profile)
{
    VPNRequest request{Operation::save, profile.id(), profile.changes()};
    // A profile without an id hasn't been saved yet, so the request also carries what the
    // permission question needs.
    if (profile.id().isEmpty())
        request.permission = {QCoreApplication::applicationName(), Texts::shared().language};
    return profileOf(call(request));
}

Task<VPNProfile> VPNClient::reload(const VPNProfile &profile)
{
    return profileOf(call({Operation::reload, profile.id()}));
}

Task<> VPNClient::remove(const VPNProfile &profile)
{
    return order({Operation::remove, profile.id()});
}

VPNConnection &VPNClient::connection(const VPNProfile &profile)
{
    return connectionOf(profile.id());
}

Observation VPNClient::observeStatus(std::function<void(const QString &, TunnelStatus)> observer)
{
    return Observation(observers_.add(std::move(observer)));
}

Observation VPNClient::observeServiceStart(std::function<void()> observer)
{
    return Observation(serviceStarts_.add(std::move(observer)));
}

void VPNClient::apply(const TunnelState &state)
{
    auto &connection = connectionOf(state.profile);
    connection.lastError_ = state.lastError;
    connection.deviceName_ = state.deviceName;
    connection.networkSettings_ = state.networkSettings;
    // The details above are stored even when the status repeats: connected after connected can
    // bring a new device name, but tells no observer.
    if (connection.status == state.status)
        return;
    connection.status = state.status;
    observers_.call(state.profile, state.status);
}

void VPNClient::loseTunnels(const VPNError &error)
{
    for (const auto &[profile, connection] : connections_) {
        // Connections already down keep their last error. apply() finds the existing entry, so the
        // map doesn't grow during this loop.
        if (isActive(connection.status) || connection.status == TunnelStatus::disconnecting)
            apply({profile, TunnelStatus::disconnected, error});
    }
}

// Not a coroutine: send() runs before the task is returned, which keeps requests in the order of
// the calls.
Task<VPNAnswer> VPNClient::call(const VPNRequest &request)
{
    const Promise<VPNAnswer> answer;
    send(request, answer);
    return unlessRefused(answer);
}

Task<> VPNClient::order(const VPNRequest &request)
{
    return endOf(call(request));
}

VPNConnection &VPNClient::connectionOf(const QString &profile)
{
    // Builds a connection just for an unknown id. Map nodes don't move, so references handed out
    // earlier survive later additions.
    return connections_.try_emplace(profile, *this, profile).first->second;
}
