/*
 * Passes reload requests between programs through a marker file in the app group's folder: one
 * side rewrites it, the other watches the folder and compares what the marker holds.
 */
#include "TAVICore/widget/WidgetReloads.h"

#include "Platform/files/Files.h"
#include "TAVICore/brand/AppGroup.h"

static std::optional<QString> markerFile()
{
    return AppGroup::file("widget-reload");
}

void reloadAllTimelines()
{
    // A fresh UUID makes each request differ from the one before, which is how a listener knows
    // it.
    if (const auto marker = markerFile())
        Files::replace(*marker, QUuid::createUuid().toByteArray());
}

WidgetReloads::WidgetReloads(std::function<void()> requested)
{
    const auto marker = markerFile();
    if (!marker)
        return;
    // The folder tells of all its files, the widget's own too.
    folder_.addPath(QFileInfo(*marker).path());
    QObject::connect(&folder_, &QFileSystemWatcher::directoryChanged,
                     [requested, marker, heard = Files::read(*marker)]() mutable {
                         // Changes to other files leave the marker's content as it was, and are
                         // ignored.
                         if (const auto request = Files::read(*marker); std::exchange(heard, request) != request)
                             requested();
                     });
}
