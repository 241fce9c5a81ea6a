#pragma once

#include <QFileSystemWatcher>

/// Tells the widget, if one is open, that what it shows has changed. Any program may.
void reloadAllTimelines();

/// The widget's ear for reloadAllTimelines(). Requests that come close together may be heard as one.
class WidgetReloads {
public:
    explicit WidgetReloads(std::function<void()> requested);

private:
    QFileSystemWatcher folder_;
};
