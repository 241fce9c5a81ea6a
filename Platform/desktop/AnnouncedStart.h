#pragma once

/// While this lives, a program that we start may put its windows before ours. GNOME on Wayland allows that only if the
/// start was announced; elsewhere this does nothing.
class AnnouncedStart {
public:
    AnnouncedStart();
    AnnouncedStart(const AnnouncedStart &) = delete;
    ~AnnouncedStart();

    /// Ends the start that GNOME's tray announces for each use of our icon. Until then, the pointer is "busy".
    static void endOurs();
};
