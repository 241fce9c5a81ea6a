#pragma once

// The person's own tunnel configuration, where it outlives the application: in the protected source, and in the
// keychain for a tunnel that rises by itself.

std::optional<QString> storedPersonalConfig();
/// Stores the configuration in the protected source and the keychain. Refuses one of the service account.
void storePersonalConfig(const QString &config);
/// Stores the configuration in the keychain alone. Refuses one of the service account.
void savePersonalConfigForOnDemand(const QString &config);

/// The address of the imported source that the person has chosen for their next connect; none means their account's.
std::optional<QString> selectedProfileURL();
/// The stored link of a source: the source itself if it is a link, else the first of its list. Without a source, the
/// protected source's link.
std::optional<QString> configText(const std::optional<QString> &profile);

/// Whether the tunnel's file is missing or holds the service account's configuration.
bool zuriruMarkerPointsAtServiceChannel();
