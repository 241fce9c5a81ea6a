/*
 * Carries one profile's commands to the service through its client. start() and sendMessage() use
 * the client's checked calls, which throw an error found in the answer. stop() and traffic() use
 * send() directly, so such an error isn't thrown.
 */
#include "Platform/vpn/VPNConnection.h"

#include "Platform/vpn/VPNClient.h"
#include "Platform/vpn/VPNMessages.h"

namespace {

using Operation = VPNRequest::Operation;

Task<std::optional<QByteArray>> replyOf(Task<VPNAnswer> call)
{
    const auto reply = (co_await call).reply;
    // Bytes travel as Base64 text both ways; an empty reply stays distinct from none.
    co_return reply ? std::optional(QByteArray::fromBase64(reply->toLatin1())) : std::nullopt;
}

Task<std::optional<TunnelTraffic>> trafficOf(Promise<VPNAnswer> answer)
{
    co_return (co_await answer).traffic;
}

} // namespace

Task<> VPNConnection::start(TunnelOptions options)
{
    return client_.order({.operation = Operation::start, .profile = profile_, .options = std::move(options)});
}

void VPNConnection::stop(StopReason reason)
{
    // Nobody waits for this answer, hence the throwaway promise.
    client_.send({.operation = Operation::stop, .profile = profile_, .reason = int(reason)}, {});
}

Task<std::optional<QByteArray>> VPNConnection::sendMessage(QByteArray message)
{
    return replyOf(client_.call({.operation = Operation::sendMessage,
                                 .profile = profile_,
                                 .message = QString::fromLatin1(message.toBase64())}));
}

Task<std::optional<TunnelTraffic>> VPNConnection::traffic()
{
    const Promise<VPNAnswer> answer;
    client_.send({Operation::traffic, profile_}, answer);
    return trafficOf(answer);
}
