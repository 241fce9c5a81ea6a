#include "ZuriruExt/start/EndpointCapture.h"

#include "Platform/network/Address.h"
#include "Platform/tunnel/TunnelEngine.h"
#include "Platform/values/EnumTexts.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "ZuriruExt/provider/TunnelLog.h"

/// An engine may leave out the brackets of an IPv6 address.
static bool isLiteralHostPort(const QString &text)
{
    return parseSocketAddress(text)
        || parseSocketAddress(QString("[%1]:%2").arg(text.section(':', 0, -2), text.section(':', -1)));
}

TrustZuriruConfig::LogLevel EndpointCapture::arm(TrustZuriruConfig::LogLevel configured)
{
    constexpr auto needed = TrustZuriruConfig::LogLevel::debug;
    if (configured < needed)
        savedLevel_ = configured;
    lines_ = TunnelEngine::shared().observeLog([this](auto, const QString &line) { noteEngineLogLine(line); });
    return std::max(configured, needed);
}

void EndpointCapture::noteEngineLogLine(const QString &line)
{
    const auto entry = parseSelectedEndpoint(line);
    if (!entry)
        return;
    disarm();
    ZuriruEntryRecord::writeLastEntry(*entry);
    tunnelLog("Entry selected by core: %s (%s ms)", entry->address,
              entry->pingMs ? QString::number(*entry->pingMs) : "?");
}

void EndpointCapture::disarm()
{
    lines_.stop();
    if (const auto level = std::exchange(savedLevel_, std::nullopt))
        TunnelEngine::shared().setLogLevel(*fromText<TunnelEngine::LogLevel>(textOf(*level)));
}

std::optional<SelectedEntry> EndpointCapture::parseSelectedEndpoint(const QString &line)
{
    static const QRegularExpression selection(R"(Selected endpoint:([^(]*)\(([^)]*)\))");
    static const QRegularExpression name(R"(://\h*([\p{L}\p{N}._-]{1,100})\h*\z)");
    static const QRegularExpression ping(R"(\(([+-]?[0-9]{1,18}) ms\)(?!.* ms\)))");
    const auto selected = selection.match(line);
    if (!isLiteralHostPort(selected.captured(2)))
        return std::nullopt;
    SelectedEntry entry{selected.captured(2)};
    if (const auto match = name.match(selected.captured(1)); match.hasMatch())
        entry.name = match.captured(1);
    if (const auto match = ping.match(line, selected.capturedEnd()); match.hasMatch())
        entry.pingMs = match.captured(1).toLongLong();
    return entry;
}
