#pragma once

#include "Platform/time/Clock.h"

/// GNOME on Wayland lets a program that we start put its windows before ours only if the start was announced.
namespace AnnouncedStart {

/// Elsewhere there is nothing to announce.
bool isNeeded();
bool isGnome();
/// Starts the program, and hands the announcement to it alone.
bool of(const QString &program, const QStringList &arguments);

/// GNOME's tray announces a start for each use of our icon, and the pointer is "busy" until that ends. We hear of the
/// use this long before the X server hears of the start.
constexpr auto announcement = 500ms;
/// Ends that start, once it is announced.
void endOurs();
/// The same for a use that has ended the program, such as "Quit". Waits for the announcement: nothing else may be left.
void endLast();

} // namespace AnnouncedStart
