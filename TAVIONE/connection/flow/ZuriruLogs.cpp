/*
 * Joins the extension's two logs under fixed headings into one text, with a sentence in place of a
 * log that can't be read.
 */
#include "TAVIONE/connection/flow/ZuriruLogs.h"

#include "Platform/files/Files.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ZuriruLogFiles.h"

static std::optional<QString> textOfFile(const std::optional<QString> &path)
{
    // No path, a failed read and bytes that aren't valid UTF-8 all give no text.
    const auto bytes = path ? Files::read(*path) : std::nullopt;
    return bytes && bytes->isValidUtf8() ? std::optional(QString::fromUtf8(*bytes)) : std::nullopt;
}

QString readZuriruLogs()
{
    const auto init = ZuriruLogFiles::init();
    if (!init)
        return "Could not access App Group";
    const QString logs = "=== INIT LOG ===\n" + textOfFile(init).value_or("No init log - extension never started!")
        + "\n=== ZURIRU LOG ===\n" + textOfFile(ZuriruLogFiles::current()).value_or("No tunnel log\n");
    AppLogger::vpn.info("PacketZuriru logs:\n%s", logs);
    return logs;
}
