#pragma once

/// Where a link leads, whoever brings it: the desktop, a notification, a card or a lifecycle screen.
struct DeepLinkRouter {
    /// Opens the window that a link in our own scheme names, or the browser for a web link. Ignores all others.
    static void handle(const QString &link);
};
