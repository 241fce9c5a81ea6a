#pragma once

/// GNOME on Wayland lets a program that we start put its windows before ours only if the start was announced.
namespace AnnouncedStart {

/// Elsewhere there is nothing to announce.
bool isNeeded();
/// Starts the program, and hands the announcement to it alone.
bool of(const QString &program, const QStringList &arguments);

/// Ends the start that GNOME's tray announces for each use of our icon. Until then, the pointer is "busy".
void endOurs();

} // namespace AnnouncedStart
