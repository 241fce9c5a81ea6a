#pragma once

/// Tells the person of troubles of the VPN while they look elsewhere: on the desktop, and in the history.
struct VPNEventNotifier {
    static void notifyRestrictedNetwork();
    static void notifyBackgroundReconnectFailed();
    static void notifyConnectionLost();
    static void notifyChoiceMissed(const QString &text);
    /// Takes back what the desktop still says of a VPN that is off.
    static void tunnelIsUp();
};
