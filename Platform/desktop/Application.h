#pragma once

#include <QApplication>

/// The application object of a program with windows: on X11 wherever there is a server for it, XWayland too. Only there
/// can a window keep its place, come forward when the person asks for it, and wear the desktop's own frame. On sway it
/// could do none of that, and would be blurred.
std::unique_ptr<QApplication> applicationPreferringX11(int &argc, char **argv);

/// Tells the application object that a window comes to the front which was open already: like one that opens, it may
/// come under the pointer between the two clicks of a double click.
void noteOpening(const QWindow &window);
