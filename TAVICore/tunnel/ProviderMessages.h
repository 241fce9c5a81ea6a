#pragma once

/// What the application may send to the running tunnel, besides the probes of EntryProbe::message().
namespace ProviderMessage {
/// Answered with "pong".
inline constexpr auto ping = "ping";
/// Answered with {"status": "connected", "protocol": "trusttunnel"}.
inline constexpr auto getStats = "getStats";
/// For a tunnel that can tell whether the bypass list is in force: {"applied": true, "count": 3}. Ours leaves it
/// unanswered.
inline constexpr auto getBypassStatus = "getBypassStatus";
} // namespace ProviderMessage

/// The tunnel's own errors, as far as the application has to know them.
namespace ProviderError {
inline constexpr auto domain = "ZuriruExt";
/// The keychain that holds the entry's credentials is locked, and nothing was tried.
inline constexpr int keychainLocked = -6;
} // namespace ProviderError
