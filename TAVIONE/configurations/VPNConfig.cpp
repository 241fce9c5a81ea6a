/*
 * Builds the rows of the list from the store: the service's own source, then one row for each
 * imported source, then a single row for all pasted links. The order matters, as ConfigsViewModel
 * falls back on the first row when nothing is chosen. Texts are put into the current language
 * here, so a change of language needs new rows.
 */
#include "TAVIONE/configurations/VPNConfig.h"

#include "Platform/texts/Texts.h"
#include "Platform/texts/Wording.h"
#include "Platform/values/EnumTexts.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/brand/BrandNames.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVIONE/connection/ServerConfig.h"
#include "TAVIONE/connection/config/StoredConfig.h"

static bool isTunnelLink(const QString &config)
{
    // Lowered so that a link whose scheme is in capitals is recognized too.
    return isConfigLink(config.toLower());
}

static VPNConfig serviceRow(const StoredSubscription &source)
{
    // The row has the fixed id of the own source, not the stored one.
    VPNConfig row{.id = ownSourceId, .name = source.name.isEmpty() ? brandTitle() : source.name};
    // Without a tunnel link the row is still listed, but has nothing to measure and isn't chosen
    // by default.
    if (std::ranges::any_of(source.configStrings, isTunnelLink))
        row.protocols = {{textOf(VPNProtocolType::trusttunnel), BrandConfig::current().vpnProfileName}};
    return row;
}

static VPNConfig importedRow(const StoredSubscription &source)
{
    // No protocol is given, so the row shows no latency.
    return {.id = source.id,
            .name = source.name.isEmpty() ? localized("configs_unnamed") : source.name,
            .serverType = localized("imported_label"),
            .features = {localized("imported_subscription"),
                         localizedCount("servers_available", source.configStrings.size()),
                         localized("pull_to_refresh")},
            .isDeletable = true};
}

static VPNConfig thirdPartyRow(const QStringList &pasted)
{
    QStringList labels;
    for (const auto &config : pasted)
        labels << (isTunnelLink(config) ? BrandConfig::current().vpnProfileName
                                        : localized("configs_unknown_protocol"));
    // Two tunnel links and one unknown give two labels, while the count still says three. Sorting
    // makes the text independent of the order of pasting.
    labels.removeDuplicates();
    labels.sort();
    // One fixed id is enough, as there is at most one such row. Its type tells deleteConfig to
    // clear all the links.
    return {.id = "thirdparty",
            .name = localized("imported_configs_title"),
            .serverType = localized("manual_import"),
            .features = {localizedCount("configs_imported_count", pasted.size()),
                         localized("configs_protocols", listText(labels)), localized("no_subscription_data")},
            .configType = ConfigType::thirdParty,
            .isDeletable = true};
}

QList<VPNConfig> VPNConfig::rowsOf(SubscriptionStore &store)
{
    QList<VPNConfig> rows;
    if (const auto own = store.getProtectedSubscription())
        rows << serviceRow(*own);
    for (const auto &source : store.getImportedSubscriptions())
        rows << importedRow(source);
    if (const auto pasted = store.getThirdPartyConfigs(); !pasted.isEmpty())
        rows << thirdPartyRow(pasted);
    return rows;
}
