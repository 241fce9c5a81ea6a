#pragma once

#include <xcb/xcb.h>

class QScreen;
class QWindow;

/// What Qt doesn't tell or do on X11. Under another display system there is no server, and all of it is nothing.
namespace X11 {

xcb_connection_t *server();
xcb_atom_t atom(const QByteArray &name);
/// The window of the program that does a job on our screen, such as "_NET_SYSTEM_TRAY".
xcb_window_t managerOf(const QByteArray &job);
/// The number of our window that has the focus, by which other programs know it; empty without one.
QString focusedWindow();

/// The part of a screen that the desktop's panels leave. From a change of the scale until the next login, Plasma 6
/// gives Qt a wrong one, in the old scale's pixels. With several screens not all desktops tell it: there, a bar of the
/// given height may stand at the foot.
QRect freeArea(const QScreen &screen, int possibleBar = 64);

/// Keeps a window out of the task bar, the pager and the switcher, if asked before it is shown.
void keepOffLists(const QWindow &window);
/// The same holds for this.
void putOnAllWorkspaces(const QWindow &window);
/// Takes a window that is shown off the taskbar, or puts it back.
void setOffTaskbar(const QWindow &window, bool isOff);
/// Makes a window's frame dark or light, on GNOME and Plasma.
void colorFrame(const QWindow &window, bool dark);
/// Whether the window's frame is one that newer versions of GNOME draw in another program.
bool hasMutterFrame(const QWindow &window);
/// The workspace that a shown window is on. A hidden one has forgotten it.
std::optional<quint32> workspaceOf(const QWindow &window);
void moveTo(quint32 workspace, const QWindow &window);
/// Brings a window that is shown to the workspace that the person is on, and before all others. Desktops grant this
/// only to what the person asks for.
void bringForward(const QWindow &window);

} // namespace X11
