#include "Platform/notifications/BusNotifications.h"

#include "Platform/desktop/AnnouncedStart.h"
#include "Platform/desktop/GnomeSetting.h"
#include "Platform/files/Files.h"
#include "Platform/process/Program.h"
#include "Platform/tasks/BusCall.h"
#include "Platform/values/Messages.h"

#include <QDBusError>

static constexpr auto service = "org.freedesktop.Notifications";
static constexpr auto path = "/org/freedesktop/Notifications";
static constexpr auto answerLimit = 10s;
/// The sign-in and the question for the VPN wait for the permission, and ask for it several times.
static constexpr auto permissionLimit = 3s;
static constexpr auto restAfterSilence = 30s;

/// GNOME keeps a switch for each launcher entry, under the entry's name in small letters, digits and hyphens.
static bool isSwitchedOffInGnome()
{
    static const QRegularExpression others("[^a-z0-9]+");
    const auto entry = Program::shared().brandIdentifier.toLower().replace(others, "-").toLatin1();
    const QByteArray path = "/org/gnome/desktop/notifications/application/" + entry + '/';
    const GnomeSetting enable{"org.gnome.desktop.notifications.application", path.constData(), "enable"};
    return enable.exists() && !g_settings_get_boolean(enable.open().get(), enable.key);
}

static QString settingsProgram()
{
    return QStandardPaths::findExecutable("gnome-control-center");
}

/// No desktop knows the icon's name beside the VPN service of a trial, and gets the icon itself.
static QString icon()
{
    if (!qEnvironmentVariableIsSet("VPN_SERVICE_NAME"))
        return Program::shared().brandIdentifier;
    const QString file = Files::shared().cache() + "/icon.svg";
    Files::replace(file, Files::read(":/icon.svg").value_or(QByteArray()));
    return file;
}

BusNotifications::BusNotifications(const QDBusConnection &bus) : bus_(bus)
{
    bus_.connect(service, path, service, "ActionInvoked", this, SLOT(noteClick(uint)));
    bus_.connect(service, path, service, "NotificationClosed", this, SLOT(noteEnd(uint)));
}

Task<QDBusMessage> BusNotifications::call(Seconds limit, QString method, QVariantList arguments)
{
    auto message = QDBusMessage::createMethodCall(service, path, service, method);
    message.setArguments(arguments);
    const auto reply = co_await answerTo(message, bus_, limit);
    if (const auto error = QDBusError(reply).type(); error == QDBusError::NoReply || error == QDBusError::Timeout)
        silentUntil_ = Clock::shared().uptime() + restAfterSilence;
    if (reply.type() != QDBusMessage::ReplyMessage)
        throw std::runtime_error(reply.errorMessage().toStdString());
    co_return reply;
}

Task<NotificationPermission> BusNotifications::permission()
{
    try {
        co_return co_await requestPermission() ? NotificationPermission::authorized : NotificationPermission::denied;
    } catch (const std::runtime_error &) {
        co_return NotificationPermission::notDetermined;
    }
}

Task<bool> BusNotifications::requestPermission()
{
    if (Clock::shared().uptime() < silentUntil_)
        throw std::runtime_error("the notification service is silent");
    const auto server = co_await call(permissionLimit, "GetServerInformation");
    co_return server.arguments().value(0).toString() != "gnome-shell" || !isSwitchedOffInGnome();
}

bool BusNotifications::canOpenSettings() const
{
    return !settingsProgram().isEmpty();
}

void BusNotifications::openSettings()
{
    const AnnouncedStart start;
    QProcess::startDetached(settingsProgram(), {"notifications"});
}

Task<> BusNotifications::show(Notification notification)
{
    return queue_.add(showNow(std::move(notification)));
}

Task<> BusNotifications::withdraw(QString id)
{
    return queue_.add(withdrawNow(std::move(id)));
}

/// Comes before each use of a number.
Task<QStringList> BusNotifications::capabilities()
{
    const auto reply = co_await call(answerLimit, "GetCapabilities");
    if (std::exchange(numberedBy_, reply.service()) != reply.service())
        numbers_.clear();
    co_return reply.arguments().value(0).toStringList();
}

Task<> BusNotifications::withdrawNow(QString id)
{
    if (!numbers_.contains(id))
        co_return;
    try {
        co_await capabilities();
        if (numbers_.contains(id))
            co_await call(answerLimit, "CloseNotification", {numbers_.take(id)});
    } catch (const std::runtime_error &) {
        // Whoever doesn't answer shows none.
    }
}

Task<> BusNotifications::showNow(Notification notification)
{
    if ((co_await capabilities()).contains("body-markup"))
        notification.body = notification.body.toHtmlEscaped();

    // What a click does. The name shows only on desktops that make a button of it.
    const QStringList actions{"default", QCoreApplication::applicationName()};
    const auto launcher = Program::shared().brandIdentifier;
    const QVariantMap hints{{"desktop-entry", launcher}, {"sound-name", "message-new-instant"}};
    const int usualDuration = -1;
    const auto shown = co_await call(answerLimit, "Notify",
                                     {QCoreApplication::applicationName(), numbers_.value(notification.id), icon(),
                                      notification.title, notification.body, actions, hints, usualDuration});
    numbers_[notification.id] = shown.arguments().value(0).toUInt();
}

void BusNotifications::noteClick(uint number)
{
    // All programs hear of all clicks.
    if (!numbers_.key(number).isNull())
        post(NotificationClicked());
}

/// One that has left the screen can't be changed there any more: the next is a new one.
void BusNotifications::noteEnd(uint number)
{
    numbers_.removeIf([number](const auto &known) { return known.value() == number; });
}

// Here, so that it doesn't bring the library's other objects, and with them the windows, into a small program.
#include "moc_BusNotifications.cpp"
