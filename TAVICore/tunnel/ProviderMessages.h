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
