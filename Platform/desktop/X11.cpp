#include "Platform/desktop/X11.h"

#include <QGuiApplication>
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

void X11::addState(const QWindow &window, const QByteArray &state)
{
    if (!server())
        return;
    const auto wanted = atom(state);
    xcb_change_property(server(), XCB_PROP_MODE_APPEND, xcb_window_t(window.winId()), atom("_NET_WM_STATE"),
                        XCB_ATOM_ATOM, 32, 1, &wanted);
}
