#pragma once

#include <xcb/xcb.h>

class QWindow;

/// What Qt doesn't tell or do on X11. Under another display system there is no server, and all of it is nothing.
namespace X11 {

xcb_connection_t *server();
xcb_atom_t atom(const QByteArray &name);
/// The window of the program that does a job on our screen, such as "_NET_SYSTEM_TRAY".
xcb_window_t managerOf(const QByteArray &job);
/// Asks for a state such as "_NET_WM_STATE_SKIP_TASKBAR", before the window is shown.
void addState(const QWindow &window, const QByteArray &state);

} // namespace X11
