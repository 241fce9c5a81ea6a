#include "Platform/desktop/X11.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWindow>

template <class T> using Reply = std::unique_ptr<T, decltype(&free)>;

xcb_connection_t *X11::server()
{
    const auto *x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

xcb_atom_t X11::atom(const QByteArray &name)
{
    if (!server())
        return XCB_ATOM_NONE;
    const auto request = xcb_intern_atom(server(), false, quint16(name.size()), name.constData());
    const Reply<xcb_intern_atom_reply_t> reply(xcb_intern_atom_reply(server(), request, nullptr), free);
    return reply ? reply->atom : XCB_ATOM_NONE;
}

xcb_window_t X11::managerOf(const QByteArray &job)
{
    if (!server())
        return XCB_WINDOW_NONE;
    const int screen = qEnvironmentVariable("DISPLAY").section(':', -1).section('.', 1).toInt();
    const auto request = xcb_get_selection_owner(server(), atom(job + "_S" + QByteArray::number(screen)));
    const Reply<xcb_get_selection_owner_reply_t> reply(xcb_get_selection_owner_reply(server(), request, nullptr), free);
    return reply ? reply->owner : XCB_WINDOW_NONE;
}

/// Sets a property of 32-bit values, or adds to it.
static void set(const QWindow &window, const char *property, xcb_atom_t type, std::vector<quint32> values,
                xcb_prop_mode_t mode = XCB_PROP_MODE_REPLACE)
{
    if (X11::server())
        xcb_change_property(X11::server(), mode, xcb_window_t(window.winId()), X11::atom(property), type, 32,
                            quint32(values.size()), values.data());
}

static void set(const QWindow &window, const char *property, xcb_atom_t type, const QByteArray &text)
{
    if (X11::server())
        xcb_change_property(X11::server(), XCB_PROP_MODE_REPLACE, xcb_window_t(window.winId()), X11::atom(property),
                            type, 8, quint32(text.size()), text.constData());
}

void X11::keepOffLists(const QWindow &window)
{
    set(window, "_NET_WM_STATE", XCB_ATOM_ATOM,
        {atom("_NET_WM_STATE_SKIP_TASKBAR"), atom("_NET_WM_STATE_SKIP_PAGER"), atom("_KDE_NET_WM_STATE_SKIP_SWITCHER")},
        XCB_PROP_MODE_APPEND);
}

constexpr quint32 allWorkspaces = 0xFFFFFFFF;

void X11::putOnAllWorkspaces(const QWindow &window)
{
    set(window, "_NET_WM_DESKTOP", XCB_ATOM_CARDINAL, {allWorkspaces});
    // Xfce goes by this alone.
    set(window, "_NET_WM_STATE", XCB_ATOM_ATOM, {atom("_NET_WM_STATE_STICKY")}, XCB_PROP_MODE_APPEND);
}

void X11::colorFrame(const QWindow &window, bool dark)
{
    set(window, "_GTK_THEME_VARIANT", atom("UTF8_STRING"), dark ? "dark" : "light");
    set(window, "_KDE_NET_WM_COLOR_SCHEME", XCB_ATOM_STRING,
        dark ? "/usr/share/color-schemes/BreezeDark.colors" : "/usr/share/color-schemes/BreezeLight.colors");
}

static std::optional<quint32> numberIn(xcb_window_t window, const char *property, quint32 at = 0)
{
    const auto request = xcb_get_property(X11::server(), false, window, X11::atom(property), XCB_ATOM_CARDINAL, at, 1);
    const Reply<xcb_get_property_reply_t> reply(xcb_get_property_reply(X11::server(), request, nullptr), free);
    if (!reply || xcb_get_property_value_length(reply.get()) != sizeof(quint32))
        return {};
    return *static_cast<quint32 *>(xcb_get_property_value(reply.get()));
}

QRect X11::freeArea(const QScreen &screen, int possibleBar)
{
    if (!server())
        return screen.availableGeometry();
    const auto number = [](const char *property, quint32 at) {
        return int(numberIn(xcb_setup_roots_iterator(xcb_get_setup(server())).data->root, property, at).value_or(0));
    };
    const auto areaIn = [&number](const char *property, quint32 at) {
        return QRect(number(property, at), number(property, at + 1), number(property, at + 2),
                     number(property, at + 3));
    };
    const QRect whole = screen.geometry();
    if (QGuiApplication::screens().size() > 1) {
        // GNOME and Cinnamon tell one for each. Qt leaves each screen its corner, whatever the scale.
        const double scale = screen.devicePixelRatio();
        const QPoint corner = whole.topLeft();
        for (quint32 at = 0;; at += 4) {
            const QRect area = areaIn("_GTK_WORKAREAS_D0", at);
            if (area.isEmpty())
                return whole.adjusted(0, 0, 0, -possibleBar);
            if (QRect(corner, whole.size() * scale).contains(area.center()))
                return {corner + (area.topLeft() - corner) / scale, area.size() / scale};
        }
    }
    const QSize all(number("_NET_DESKTOP_GEOMETRY", 0), number("_NET_DESKTOP_GEOMETRY", 1));
    const QRect area = areaIn("_NET_WORKAREA", 0);
    // Plasma 5 has only the desktop's size wrong. The area then ends at no edge of it.
    if (all.isEmpty() || (area.right() + 1 != all.width() && area.bottom() + 1 != all.height()))
        return screen.availableGeometry();
    const double scale = double(whole.width()) / all.width();
    // Some desktops are several screens wide, of which this is one.
    if (std::abs(all.height() * scale - whole.height()) > 2)
        return screen.availableGeometry();
    return {area.topLeft() * scale, area.size() * scale};
}

bool X11::hasMutterFrame(const QWindow &window)
{
    return server() && numberIn(xcb_window_t(window.winId()), "_MUTTER_NEEDS_FRAME");
}

/// None if the window is gone.
static xcb_window_t rootOf(xcb_window_t window)
{
    const Reply<xcb_get_geometry_reply_t> place(
        xcb_get_geometry_reply(X11::server(), xcb_get_geometry(X11::server(), window), nullptr), free);
    return place ? place->root : XCB_WINDOW_NONE;
}

/// Asks the desktop, at the window's root, for something that only it may do with a window that is shown.
static void ask(xcb_window_t root, xcb_window_t window, const char *wish, std::array<quint32, 2> values)
{
    xcb_client_message_event_t message{
        .response_type = XCB_CLIENT_MESSAGE, .format = 32, .window = window, .type = X11::atom(wish)};
    std::ranges::copy(values, message.data.data32);
    xcb_send_event(X11::server(), false, root,
                   XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                   reinterpret_cast<const char *>(&message));
    xcb_flush(X11::server());
}

void X11::setOffTaskbar(const QWindow &window, bool isOff)
{
    if (!server())
        return;
    const auto id = xcb_window_t(window.winId());
    ask(rootOf(id), id, "_NET_WM_STATE", {isOff, atom("_NET_WM_STATE_SKIP_TASKBAR")});
}

std::optional<quint32> X11::workspaceOf(const QWindow &window)
{
    return server() ? numberIn(xcb_window_t(window.winId()), "_NET_WM_DESKTOP") : std::nullopt;
}

constexpr quint32 fromThePerson = 2;

void X11::moveTo(quint32 workspace, const QWindow &window)
{
    if (!server())
        return;
    const auto id = xcb_window_t(window.winId());
    ask(rootOf(id), id, "_NET_WM_DESKTOP", {workspace, fromThePerson});
}

void X11::bringForward(const QWindow &window)
{
    if (!server())
        return;
    const auto id = xcb_window_t(window.winId());
    const auto root = rootOf(id);
    if (!root)
        return;
    // Otherwise the desktop would take the person to the window.
    if (const auto here = numberIn(root, "_NET_CURRENT_DESKTOP"); here && workspaceOf(window) != allWorkspaces)
        moveTo(*here, window);
    ask(root, id, "_NET_ACTIVE_WINDOW", {fromThePerson, XCB_TIME_CURRENT_TIME});
}

QString X11::focusedWindow()
{
    const auto *window = QGuiApplication::focusWindow();
    return window && server() ? QString::number(window->winId()) : QString();
}
