#pragma once

#include "Platform/values/Observation.h"
#include "TAVICore/tunnel/SelectedEntry.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"

/// Learns which address the engine has chosen. The engine tells that only in a line of its debug log, so it starts
/// at that level, and gets the configured one back after the line, or when the capture ends.
class EndpointCapture {
public:
    EndpointCapture() = default;
    ~EndpointCapture() { disarm(); }

    /// Gives the level that the engine's document must name.
    TrustZuriruConfig::LogLevel arm(TrustZuriruConfig::LogLevel configured);

    /// "Selected endpoint: https://name (192.0.2.1:443) (25 ms)"
    static std::optional<SelectedEntry> parseSelectedEndpoint(const QString &line);

private:
    void noteEngineLogLine(const QString &line);
    void disarm();

    std::optional<TrustZuriruConfig::LogLevel> savedLevel_;
    Observation lines_;
};
