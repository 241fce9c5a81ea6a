#pragma once

#include "Platform/time/Clock.h"

/// What application and extension tell each other about a start of the tunnel.
struct StartMarks {
    /// The application, just before it starts the tunnel.
    static void noteAppStart();
    /// Whether this start is the application's, and not one on demand. The mark serves one start.
    static bool takeAppStart();

    /// The extension, when a start has to wait for the keychain: for a busy computer, or for the person's permission.
    static void keychainWaitBegan();
    static void keychainWaitEnded();
    /// Whether the running start waits so, or has done it within this time. Whoever limits a start lets it begin anew.
    static bool hasWaitedForKeychain(Seconds recently);

    /// Where the extension found its configuration: "app_group_uri", "app_group_any", "provider_toml" or "options".
    static void noteConfigSource(const QString &source);
    static std::optional<QString> configSource();

    /// The group of the location that the person picked ("*" for none), and whether its entries for manual choice
    /// may be used.
    static void notePick(const QString &scope, bool isAllowed);
    static std::optional<QString> pickScope();
    static bool explicitPickAllowed(const QString &group);
};
