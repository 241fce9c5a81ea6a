#include "Platform/notifications/BusNotifications.h"

#include "Platform/process/Program.h"
#include "Platform/tasks/Promise.h"

#include <QDBusMessage>
#include <QDBusPendingCallWatcher>

static constexpr auto service = "org.freedesktop.Notifications";
static constexpr auto answerLimitMs = 10'000;

Task<QDBusMessage> BusNotifications::call(QString method, QVariantList arguments)
{
    auto message = QDBusMessage::createMethodCall(service, "/org/freedesktop/Notifications", service, method);
    message.setArguments(arguments);
    QDBusPendingCallWatcher watcher(bus_.asyncCall(message, answerLimitMs));
    if (!watcher.isFinished()) {
        const Promise<> answered;
        QObject::connect(&watcher, &QDBusPendingCallWatcher::finished, [answered] { answered.finish(); });
        co_await answered;
    }
    if (watcher.isError())
        throw std::runtime_error(watcher.error().message().toStdString());
    co_return watcher.reply();
}

Task<NotificationPermission> BusNotifications::permission()
{
    try {
        co_await requestPermission();
        co_return NotificationPermission::authorized;
    } catch (const std::runtime_error &) {
        co_return NotificationPermission::notDetermined;
    }
}

Task<bool> BusNotifications::requestPermission()
{
    co_await call("GetCapabilities");
    co_return true;
}

Task<> BusNotifications::show(Notification notification)
{
    // One at a time: a notification can only replace one whose number has come back.
    latest_ = tasks_.start(showAfter(latest_, std::move(notification)));
    return *latest_;
}

Task<> BusNotifications::showAfter(std::optional<Task<>> earlier, Notification notification)
{
    if (earlier)
        co_await earlier->ended();
    earlier.reset();
    const auto capabilities = co_await call("GetCapabilities");
    if (std::exchange(numberedBy_, capabilities.service()) != capabilities.service())
        numbers_.clear();
    if (capabilities.arguments().value(0).toStringList().contains("body-markup"))
        notification.body = notification.body.toHtmlEscaped();

    const auto launcher = Program::shared().brandIdentifier;
    const QVariantMap hints{{"desktop-entry", launcher}, {"sound-name", "message-new-instant"}};
    const int usualDuration = -1;
    const auto shown = co_await call("Notify",
                                     {QCoreApplication::applicationName(), numbers_.value(notification.id), launcher,
                                      notification.title, notification.body, QStringList(), hints, usualDuration});
    numbers_[notification.id] = shown.arguments().value(0).toUInt();
}
