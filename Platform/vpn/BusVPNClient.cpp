#include "Platform/vpn/BusVPNClient.h"

#include "Platform/json/Json.h"
#include "Platform/vpn/VPNMessages.h"

#include <QDBusPendingReply>

namespace {

VPNAnswer answerOf(const QDBusPendingReply<QString> &reply)
{
    if (const auto answer = reply.isError() ? std::nullopt : tryDecode<VPNAnswer>(reply.value().toUtf8()))
        return *answer;
    return {VPNError(VPNError::serviceUnavailable, "The VPN service doesn't answer: " + reply.error().message())};
}

/// The person may think about the permission for long, and the provider about a message.
int limitInMilliseconds(const VPNRequest &request)
{
    const bool mayAsk = request.operation == VPNRequest::Operation::save && request.profile.isEmpty();
    return mayAsk || request.operation == VPNRequest::Operation::sendMessage ? INT_MAX : 25'000;
}

} // namespace

BusVPNClient::BusVPNClient(const QDBusConnection &bus) : bus_(bus), name_(VPNBus::name()), owner_(name_, bus)
{
    bus_.connect(name_, VPNBus::path, VPNBus::interface, VPNBus::changedSignal, this, SLOT(noteChange(QString)));
    bus_.connect(name_, VPNBus::path, VPNBus::interface, VPNBus::endingSignal, this, SLOT(noteEnding()));
    connect(&owner_, &QDBusServiceWatcher::serviceOwnerChanged, this,
            [this](const QString &, const QString &previous, const QString &next) {
                if (!next.isEmpty())
                    noteServiceStart();
                if (!previous.isEmpty())
                    noteEnd();
            });
}

void BusVPNClient::send(const VPNRequest &request, Promise<VPNAnswer> answer)
{
    auto message = QDBusMessage::createMethodCall(name_, VPNBus::path, VPNBus::interface, VPNBus::callMethod);
    message << QString::fromUtf8(encode(request));
    const auto pending = bus_.asyncCall(message, limitInMilliseconds(request));
    // A watcher would wait for ever.
    if (!bus_.isConnected())
        return answer.finish(answerOf(pending));
    auto *watcher = new QDBusPendingCallWatcher(pending, this);
    connect(watcher, &QDBusPendingCallWatcher::finished, this, [watcher, answer] {
        watcher->deleteLater();
        answer.finish(answerOf(*watcher));
    });
}

void BusVPNClient::noteChange(const QString &state)
{
    if (const auto known = tryDecode<TunnelState>(state.toUtf8()))
        apply(*known);
}

void BusVPNClient::noteEnd()
{
    loseTunnels({VPNError::serviceUnavailable, "The VPN service has ended"});
    // One pause is for a service that dies at every start. The other outlasts a log-out: whoever is still here after it
    // has seen the service end for an update.
    const auto pause = std::exchange(isEnding_, false) ? 10s : 1s;
    revival_ = Clock::shared().after(pause, [this] { send({VPNRequest::Operation::loadAll}, {}); });
}

// Here, so that it doesn't bring the library's other objects, and with them the windows, into a small program.
#include "moc_BusVPNClient.cpp"
