#pragma once

#include "Platform/values/Messages.h"

// What the shell tells the rest of the application.

/// The person has come back to the application.
struct AppDidBecomeActive {};

/// A link is to be followed: the desktop has handed it over, or a card or a page names it. It can be any text.
struct LinkArrived {
    QString link;
};

/// The service has asked, by a push message, that the VPN's configuration be reset.
struct ConfigResetRequested {};

/// The settings window has got the focus, or has closed: its tabs learn from these when they are needed.
struct SettingsWindowOpened {};
struct SettingsWindowClosed {};

/// Asks settings that are open already to show a tab.
struct OpenSettingsTab {
    QString tab;
};

/// Asks a sign-in window that is open already to show the ways to sign in.
struct ShowSignInDoors {};
