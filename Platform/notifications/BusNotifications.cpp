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

static bool isSwitchedOff(const GnomeSetting &setting)
{
    return setting.exists() && !g_settings_get_boolean(setting.open().get(), setting.key);
}

/// GNOME keeps a switch for each launcher entry, under the entry's name in small letters, digits and hyphens.
static bool isSwitchedOffInGnome()
{
    static const QRegularExpression others("[^a-z0-9]+");
    const auto entry = Program::shared().brandIdentifier.toLower().replace(others, "-").toLatin1();
    const QByteArray path = "/org/gnome/desktop/notifications/application/" + entry + '/';
    return isSwitchedOff({"org.gnome.desktop.notifications.application", path.constData(), "enable"});
}

/// Cinnamon has one switch for all programs.
static bool isSwitchedOffInCinnamon()
{
    return isSwitchedOff(
        {"org.cinnamon.desktop.notifications", "/org/cinnamon/desktop/notifications/", "display-notifications"});
}

/// Plasma has such a switch too, in a group within a group, which QSettings can't read.
static bool isSwitchedOffInPlasma()
{
    const auto entry = QRegularExpression::escape(Program::shared().brandIdentifier);
    const QRegularExpression off("^\\[Applications\\]\\[" + entry + "\\]$[^[]*^ShowPopups=false$",
                                 QRegularExpression::MultilineOption);
    const auto folder = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
    return off.match(QString::fromUtf8(Files::read(folder + "/plasmanotifyrc").value_or(QByteArray()))).hasMatch();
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

static QVariantList contentOf(const Notification &notification, uint number, QVariantMap hints)
{
    hints["desktop-entry"] = Program::shared().brandIdentifier;
    const QStringList actions{"default", notification.action};
    const int usualDuration = -1;
    return {QCoreApplication::applicationName(),
            number,
            icon(),
            notification.title,
            notification.body,
            actions,
            hints,
            usualDuration};
}

BusNotifications::BusNotifications(const QDBusConnection &bus) : bus_(bus), owner_(service, bus)
{
    connect(&owner_, &QDBusServiceWatcher::serviceOwnerChanged, this, [this] { numbers_.clear(); });
    bus_.connect(service, path, service, "ActionInvoked", this, SLOT(noteClick(uint)));
    bus_.connect(service, path, service, "NotificationClosed", this, SLOT(noteEnd(uint)));
}

BusNotifications::~BusNotifications()
{
    if (const auto calming = beginCalming())
        bus_.call(*calming, QDBus::Block, 1000);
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
    const auto product = server.arguments().value(0).toString();
    co_return !(product == "gnome-shell" && isSwitchedOffInGnome())
        && !(product == "cinnamon" && isSwitchedOffInCinnamon()) && !(product == "Plasma" && isSwitchedOffInPlasma());
}

bool BusNotifications::canOpenSettings() const
{
    // On other desktops GNOME's settings may be installed too, and count for nothing.
    return AnnouncedStart::isGnome() && !QStandardPaths::findExecutable("gnome-control-center").isEmpty();
}

void BusNotifications::openSettings()
{
    // The settings' own program would pass on the page to one that runs already, but not the start.
    AnnouncedStart::of("gapplication", {"action", "org.gnome.Settings", "launch-panel", "('notifications', @av [])"});
}

Task<> BusNotifications::show(Notification notification)
{
    return queue_.add(showNow(std::move(notification)));
}

Task<> BusNotifications::withdraw(QString id)
{
    return queue_.add(withdrawNow(std::move(id)));
}

/// Comes before each use of a number: by the reply we know of a new service.
Task<QStringList> BusNotifications::capabilities()
{
    const auto reply = co_await call(answerLimit, "GetCapabilities");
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
    // As a change of an ordinary one, it wouldn't be urgent at once.
    if (notification.isUrgent)
        co_await withdrawNow(notification.id);
    if ((co_await capabilities()).contains("body-markup"))
        notification.body = notification.body.toHtmlEscaped();

    QVariantMap hints{{"sound-name", "message-new-instant"}};
    if (notification.isUrgent)
        hints["urgency"] = QVariant::fromValue<uchar>(2);
    const auto shown =
        co_await call(answerLimit, "Notify", contentOf(notification, numbers_.value(notification.id), hints));
    numbers_[notification.id] = shown.arguments().value(0).toUInt();
    if (notification.isUrgent) {
        urgent_ = notification;
        calming_ = Clock::shared().after(30s, [this] { queue_.add(calmNow()); });
    }
}

/// An urgent one stands until it is clicked, and some desktops hold all others back meanwhile. So it becomes an
/// ordinary one if it is still there.
std::optional<QDBusMessage> BusNotifications::beginCalming()
{
    const auto notification = std::exchange(urgent_, {});
    if (!notification || !numbers_.contains(notification->id))
        return {};
    auto message = QDBusMessage::createMethodCall(service, path, service, "Notify");
    // A new service wouldn't know the number.
    message.setAutoStartService(false);
    message.setArguments(contentOf(*notification, numbers_[notification->id], {{"suppress-sound", true}}));
    // GNOME 48 shows each change as urgent as the last was. So this goes out twice.
    bus_.send(message);
    return message;
}

Task<> BusNotifications::calmNow()
{
    if (const auto calming = beginCalming())
        co_await answerTo(*calming, bus_, answerLimit);
}

void BusNotifications::noteClick(uint number)
{
    // All programs hear of all clicks.
    if (numbers_.key(number).isNull())
        return;
    // It goes with the click, and the program may end before it hears of that.
    noteEnd(number);
    post(NotificationClicked());
}

/// One that has left the screen can't be changed there any more: the next is a new one.
void BusNotifications::noteEnd(uint number)
{
    numbers_.removeIf([number](const auto &known) { return known.value() == number; });
}

// Here, so that it doesn't bring the library's other objects, and with them the windows, into a small program.
#include "moc_BusNotifications.cpp"
