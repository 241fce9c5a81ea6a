#pragma once

#include "Platform/time/Clock.h"
#include "TAVIWidgetCore/snapshot/VPNWidgetSnapshot.h"

// How the widget reads and writes a snapshot.

enum class WidgetState { disconnected, connecting, connected };

/// Who announced a start may have ended without a word.
inline constexpr auto connectingLifetime = 60s;

/// Nothing for a snapshot from a clock that ran ahead.
std::optional<Seconds> ageOf(const VPNWidgetSnapshot &snapshot);
WidgetState stateOf(const std::optional<VPNWidgetSnapshot> &snapshot);

/// Replaces the file, but never makes one: it tells that somebody is signed in.
void saveIfSignedIn(const VPNWidgetSnapshot &snapshot);
