#pragma once

// The person's own tunnel configuration, where it outlives the application: in the protected source, and in the
// keychain for a tunnel that rises by itself.

std::optional<QString> storedPersonalConfig();
/// Refuses a configuration of the service account, as the next one does.
void storePersonalConfig(const QString &config);
void savePersonalConfigForOnDemand(const QString &config);

/// What is stored for a source: a link itself, or the first link of a list; without one, the protected source's.
std::optional<QString> configText(const std::optional<QString> &profile);

/// True unless the tunnel's file holds a personal configuration; so for a missing file too.
bool zuriruMarkerPointsAtServiceChannel();
