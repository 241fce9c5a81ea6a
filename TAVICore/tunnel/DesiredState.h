#pragma once

/// Whether the person wishes to be connected. Application and widget say so, the extension refuses a start
/// against the wish, and withdraws it when it gives up.
struct DesiredState {
    /// In the app group's defaults, where the VPN service looks for it after a refusal.
    static constexpr auto key = "vpnShouldBeConnected";

    /// Nothing until somebody has said.
    static std::optional<bool> get();
    /// `by` is "widget", or "app:" and an operation's name.
    static void set(bool connected, const QString &by);
    /// Who said so last; "none" when nobody has.
    static QString setter();

    /// The person has switched the VPN off, in the application or in the widget: nothing automatic connects.
    static bool isSwitchedOff();
    static void setSwitchedOff(bool off);
};
