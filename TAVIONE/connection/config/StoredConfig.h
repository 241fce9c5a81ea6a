#pragma once

// The person's own tunnel configuration, where it outlives the application: in the protected source, and in the
// keychain for a tunnel that rises by itself.

std::optional<QString> storedPersonalConfig();
/// Stores the configuration in the protected source and the keychain. Refuses one of the service account.
void storePersonalConfig(const QString &config);
/// Stores the configuration in the keychain alone. Refuses one of the service account.
void savePersonalConfigForOnDemand(const QString &config);

/// Posted when the person has chosen another source.
struct SourceChosen {};
/// Stands for the account's own source among those that can be chosen. An imported one has its own id.
constexpr auto ownSourceId = "tavi_vpn_offline";
/// The source that the person has chosen for their next connect.
std::optional<QString> chosenSourceId();
void chooseSource(const QString &id);
/// The address of the chosen source if it is an imported one; none means their account's.
std::optional<QString> selectedProfileURL();
/// The stored link of a source: the source itself if it is a link, else the first of its list. Without a source, the
/// protected source's link.
std::optional<QString> configText(const std::optional<QString> &profile);

/// Whether the tunnel's file is missing or holds the service account's configuration.
bool zuriruMarkerPointsAtServiceChannel();
