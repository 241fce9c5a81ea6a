#pragma once

#include <QFileSystemWatcher>

/// Tells the widget, if one is open, that what it shows has changed. Any program may, and the widget does so after each
/// switch of the tunnel.
void reloadAllTimelines();

/// An ear for reloadAllTimelines(): the widget's, and the application's for the widget's switch. Requests that come
/// close together may be heard as one.
class WidgetReloads {
public:
    explicit WidgetReloads(std::function<void()> requested);

private:
    QFileSystemWatcher folder_;
};
