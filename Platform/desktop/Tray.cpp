#include "Platform/desktop/Tray.h"

#include "Platform/desktop/X11.h"
#include "Platform/world/World.h"

#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>

// Qt exports it without a header.
extern Q_DECL_IMPORT void qDBusAddSpyHook(void (*)(const QDBusMessage &));

constexpr auto service = "org.kde.StatusNotifierWatcher";
constexpr auto path = "/StatusNotifierWatcher";

static QPoint lastClick;

/// Qt calls it on the main thread, before it answers the message.
static void noteClick(const QDBusMessage &message)
{
    if (message.interface() == "org.kde.StatusNotifierItem" && message.member() == "Activate")
        lastClick = QPoint(message.arguments().value(0).toInt(), message.arguments().value(1).toInt());
}

QPoint Tray::clickedAt()
{
    return lastClick;
}

Tray &Tray::shared()
{
    return World::shared<Tray>();
}

Tray::Tray() : watcher_(service, QDBusConnection::sessionBus()), announcement_(X11::atom("MANAGER"))
{
    [[maybe_unused]] static const bool isWatched = (qDBusAddSpyHook(noteClick), true);
    connect(&watcher_, &QDBusServiceWatcher::serviceOwnerChanged, this, &Tray::look);
    for (const auto *signal : {"StatusNotifierHostRegistered", "StatusNotifierHostUnregistered"})
        QDBusConnection::sessionBus().connect(service, path, service, signal, this, SLOT(look()));
    constexpr auto screenSaver = "org.gnome.ScreenSaver";
    QDBusConnection::sessionBus().connect({}, "/org/gnome/ScreenSaver", screenSaver, "ActiveChanged", this,
                                          SLOT(screenSaverChanged(bool)));
    qApp->installNativeEventFilter(this);
    look();
}

void Tray::look()
{
    x11Tray_ = X11::managerOf("_NET_SYSTEM_TRAY");
    if (x11Tray_) {
        const quint32 itsEnd = XCB_EVENT_MASK_STRUCTURE_NOTIFY;
        xcb_change_window_attributes(X11::server(), x11Tray_, XCB_CW_EVENT_MASK, &itsEnd);
    }
    if (!QDBusConnection::sessionBus().isConnected()) {
        answer(x11Tray_);
        return;
    }
    auto question = QDBusMessage::createMethodCall(service, path, "org.freedesktop.DBus.Properties", "Get");
    question << service << "IsStatusNotifierHostRegistered";
    auto *call = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(question), this);
    connect(call, &QDBusPendingCallWatcher::finished, this, [this, call] {
        call->deleteLater();
        const QDBusPendingReply<QVariant> reply = *call;
        answer(x11Tray_ || (reply.isValid() && reply.value().toBool()));
    });
}

void Tray::answer(bool isSeen)
{
    wasSeen_ |= isSeen;
    isThere = isSeen || (isScreenSaverActive_ && wasSeen_);
}

void Tray::screenSaverChanged(bool isActive)
{
    isScreenSaverActive_ = isActive;
    look();
}

bool Tray::nativeEventFilter(const QByteArray &type, void *message, qintptr *)
{
    if (type != "xcb_generic_event_t")
        return false;
    // The highest bit tells that a program sent it.
    const int kind = static_cast<xcb_generic_event_t *>(message)->response_type & 0x7f;
    if ((kind == XCB_CLIENT_MESSAGE && static_cast<xcb_client_message_event_t *>(message)->type == announcement_)
        || (kind == XCB_DESTROY_NOTIFY && static_cast<xcb_destroy_notify_event_t *>(message)->window == x11Tray_))
        look();
    return false;
}
