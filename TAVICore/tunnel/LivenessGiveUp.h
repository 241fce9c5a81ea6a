#pragma once

/// What the extension leaves when it stops rebuilding a tunnel that carries nothing: the application must not
/// reconnect on its own then, and is asked to disarm on-demand. Times are in seconds since 1970.
struct LivenessGiveUp {
    static void note();
    static std::optional<double> at();
    /// Forgets the request too. A start that the person wishes for does so, or an old verdict would end the new tunnel.
    static void forget();

    static void askToDisarm();
    /// Nothing when no request is waiting.
    static std::optional<double> disarmAskedAt();
    static void dropDisarmRequest();
};
