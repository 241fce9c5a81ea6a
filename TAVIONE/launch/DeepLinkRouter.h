#pragma once

/// Where a link leads, whoever brings it: the desktop, a notification, a card or a lifecycle screen.
struct DeepLinkRouter {
    /// One in our own scheme opens the window that it names, one of the web the browser. Nothing else opens.
    static void handle(const QString &link);
};
