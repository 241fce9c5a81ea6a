#include "VPNService/BusService.h"

#include "Platform/json/Json.h"
#include "VPNService/ExtensionProcess.h"

#include <QDBusMessage>

BusService::BusService(std::function<Task<bool>(PermissionRequest)> askPermission)
    : service_({.askPermission = std::move(askPermission),
                .canLaunch = ExtensionProcess::canStart,
                .launch = [](const QString &provider) { return std::make_unique<ExtensionProcess>(provider); },
                .announce =
                    [this](const TunnelState &state) {
                        emitSignal(VPNBus::changedSignal, {QString::fromUtf8(encode(state))});
                    }})
{
    bus_.connect({}, "/org/freedesktop/DBus/Local", "org.freedesktop.DBus.Local", "Disconnected", this, SLOT(end()));
}

bool BusService::takeName()
{
    return bus_.registerVirtualObject(VPNBus::path, this) && bus_.registerService(VPNBus::name());
}

bool BusService::handleMessage(const QDBusMessage &message, const QDBusConnection &)
{
    if (message.member() != VPNBus::callMethod)
        return false;
    // Qt may call this on the bus's thread.
    QMetaObject::invokeMethod(this, [this, message] { answer(message); }, Qt::QueuedConnection);
    return true;
}

void BusService::answer(const QDBusMessage &call)
{
    const auto request = tryDecode<VPNRequest>(call.arguments().value(0).toString().toUtf8());
    if (!request) {
        bus_.send(call.createErrorReply(QDBusError::InvalidArgs, "not a request"));
        return;
    }
    service_.handle(*request, [this, call](const VPNAnswer &answer) {
        bus_.send(call.createReply(QString::fromUtf8(encode(answer))));
    });
}

void BusService::end()
{
    emitSignal(VPNBus::endingSignal);
    tasks_.start([this]() -> Task<> {
        co_await service_.end();
        // A call of our own leaves after the last signals, which would be lost otherwise.
        bus_.unregisterService(VPNBus::name());
        QCoreApplication::exit();
    });
}

void BusService::emitSignal(const char *name, const QVariantList &arguments)
{
    auto signal = QDBusMessage::createSignal(VPNBus::path, VPNBus::interface, name);
    signal.setArguments(arguments);
    bus_.send(signal);
}
