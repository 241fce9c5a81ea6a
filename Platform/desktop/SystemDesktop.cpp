#include "Platform/desktop/SystemDesktop.h"

#include "Platform/desktop/AnnouncedStart.h"

#include <QClipboard>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDesktopServices>
#include <QGuiApplication>
#include <QWindow>

#include <gio/gio.h>

using Settings = QMap<QString, QVariantMap>;

constexpr auto service = "org.freedesktop.portal.Desktop";
constexpr auto path = "/org/freedesktop/portal/desktop";
constexpr auto interface = "org.freedesktop.portal.Settings";

SystemDesktop::SystemDesktop()
{
    readFocus();
    connect(qApp, &QGuiApplication::applicationStateChanged, this, &SystemDesktop::readFocus);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &SystemDesktop::readFocus);
    auto bus = QDBusConnection::sessionBus();
    if (!bus.isConnected())
        return;
    qDBusRegisterMetaType<Settings>();
    bus.connect(service, path, interface, "SettingChanged", this, SLOT(readSettings()));
    readSettings();
}

void SystemDesktop::readFocus()
{
    const auto *focused = QGuiApplication::focusWindow();
    const bool active = focused && QGuiApplication::applicationState() == Qt::ApplicationActive;
    if (active != isActive)
        isActive = active;
    // The state stays active when that window is closed, and nothing tells that the focus has gone with it.
    if (focused)
        connect(focused, &QWindow::visibleChanged, this, &SystemDesktop::readFocusSoon, Qt::UniqueConnection);
}

/// Another of our windows may get it next.
void SystemDesktop::readFocusSoon()
{
    nextLook_ = Clock::shared().after(0.5s, [this] { readFocus(); });
}

void SystemDesktop::readSettings()
{
    auto call = QDBusMessage::createMethodCall(service, path, interface, "ReadAll");
    call << QStringList{"org.freedesktop.appearance", "org.gnome.desktop.interface", "org.kde.kdeglobals.KDE"};
    auto *watcher = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(call), this);
    connect(watcher, &QDBusPendingCallWatcher::finished, this, [this, watcher] {
        watcher->deleteLater();
        const QDBusPendingReply<Settings> reply = *watcher;
        if (reply.isError())
            return;
        const auto settings = reply.value();
        const auto appearance = settings["org.freedesktop.appearance"];
        const int preferred = appearance["color-scheme"].toInt();
        scheme = preferred == 1 ? Scheme::Dark : preferred == 2 ? Scheme::Light : Scheme::Unknown;
        reducesMotion = appearance["reduced-motion"].toInt() == 1
            || !settings["org.gnome.desktop.interface"].value("enable-animations", true).toBool()
            || settings["org.kde.kdeglobals.KDE"].value("AnimationDurationFactor", 1).toDouble() == 0;
    });
}

bool SystemDesktop::knowsBrowser() const
{
    g_autoptr(GAppInfo) browser = g_app_info_get_default_for_uri_scheme("https");
    return browser;
}

void SystemDesktop::copy(const QString &text)
{
    QGuiApplication::clipboard()->setText(text);
}

bool SystemDesktop::openChecked(const QUrl &url)
{
    // Our own links open no window, and the desktop would wait for one.
    if (AnnouncedStart::isNeeded() && !ownSchemes.contains(url.scheme()))
        return AnnouncedStart::of("xdg-open", {url.toString(QUrl::FullyEncoded)});
    return QDesktopServices::openUrl(url);
}
