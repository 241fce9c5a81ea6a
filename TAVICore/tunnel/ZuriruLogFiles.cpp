/*
 * Builds the paths of the extension's logs within the app group's folder, and brings logs from the
 * top of that folder to where current() and previous() look for them.
 */
#include "TAVICore/tunnel/ZuriruLogFiles.h"

#include "Platform/files/Files.h"
#include "TAVICore/brand/AppGroup.h"

std::optional<QString> ZuriruLogFiles::init()
{
    return AppGroup::file("packet_zuriru_init.txt");
}

std::optional<QString> ZuriruLogFiles::current()
{
    return AppGroup::file("Documents/packet_zuriru_log.txt");
}

std::optional<QString> ZuriruLogFiles::previous()
{
    return AppGroup::file("Documents/packet_zuriru_log.old.txt");
}

void moveZuriruLogsToDocuments()
{
    for (const auto &place : {ZuriruLogFiles::current(), ZuriruLogFiles::previous()}) {
        // A log already at its new place is never overwritten, so a repeated call does no harm.
        if (!place || QFile::exists(*place))
            continue;
        // The bare file name gives the former place: "Documents/packet_zuriru_log.txt" is looked
        // for as "packet_zuriru_log.txt".
        const auto former = AppGroup::file(QFileInfo(*place).fileName());
        if (former && QFile::exists(*former))
            Files::move(*former, *place);
    }
}
