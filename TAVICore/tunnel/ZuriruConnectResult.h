#pragma once

#include "TAVICore/tunnel/SelectedEntry.h"

/// The extension's verdict on a new tunnel: whether its first bytes came in time. The application takes it for
/// its report.
struct ZuriruConnectResult {
    static constexpr auto usable = "usable";
    static constexpr auto noTraffic = "no_traffic";

    QString result;
    /// "no_first_byte" for a tunnel without traffic.
    std::optional<QString> reason;
    /// In seconds since 1970.
    double at = 0;
    QString host;
    /// From the beginning of the start to the verdict.
    double seconds = 0;
    std::optional<qint64> inBytes;
    std::optional<qint64> outBytes;
    /// For a report, see ZuriruEntryRecord::entryFacts().
    std::optional<SelectedEntry> entry;

    void store() const;
    static std::optional<ZuriruConnectResult> last();
    /// Removes it too, so that it is reported once.
    static std::optional<ZuriruConnectResult> take();
};
