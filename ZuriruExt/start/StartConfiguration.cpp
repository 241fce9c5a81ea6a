#include "ZuriruExt/start/StartConfiguration.h"

#include "Platform/log/LogRedaction.h"
#include "Platform/vpn/VPNProfile.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/ProfileDocument.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/ZuriruFailRecord.h"
#include "ZuriruExt/channel/VPNTransition.h"
#include "ZuriruExt/provider/ProviderErrors.h"
#include "ZuriruExt/provider/TunnelLog.h"
#include "ZuriruExt/start/ConfigSources.h"
#include "ZuriruExt/start/EntryRotation.h"
#include "ZuriruExt/start/SystemStartRoute.h"

namespace {

/// It is no link, the stored entries or a source of the person's choice have taken its place, or the application has
/// written something newer.
bool isObsolete(const PendingAssignment &pending)
{
    const auto &entries = VPNEntries::shared();
    return !isConfigLink(pending.config) || ImportedSource::stored() || pending.at < TunnelConfigFile::writtenByAppAt()
        || (entries.enabled && !TrustZuriruConfig::entryNumber(pending.config) && entries.current());
}

/// Whether a link to an entry has stayed without its credentials. They lie in the keychain, which may be locked.
bool lacksCredentials(const QString &config)
{
    return TrustZuriruConfig::entryNumber(config) && ConfigLink::parse(config)->user.isEmpty();
}

void postReconnect(const QString &action, std::optional<qint64> uptime)
{
    postVPNTransition({.event = "layer-fire", .stage = "reconnect", .action = action, .elapsedSec = uptime});
}

} // namespace

StartConfiguration StartConfiguration::choose(const VPNSettings &profile, const TunnelOptions &options, bool isAppStart)
{
    const auto found = ConfigSources::find(profile, options, isAppStart);
    if (found.config.isEmpty()) {
        tunnelLog("ERROR: No valid configuration found");
        ZuriruFailRecord::recordStartRefusal("no_config", options.has_value(), ConfigSources::configFileStatus());
        throw ProviderErrors::noConfiguration();
    }
    StartConfiguration chosen{.config = TrustZuriruConfig::addingStoredEntryCredentials(found.config)};
    chosen.takePendingAssignment();
    chosen.keepToChannelWindow(options.has_value());
    // The application knows by itself which entries have failed, and over which relays.
    if (!isAppStart)
        chosen.leaveFailedEntry();
    if (lacksCredentials(chosen.config) || ProfileDocument::lacksCredentials(profile.configuration, chosen.config)) {
        tunnelLog("ERROR: The entry's credentials can't be read — the keychain is locked");
        ZuriruFailRecord::recordStartRefusal("no_credentials", options.has_value());
        throw ProviderErrors::keychainLocked();
    }
    chosen.chooseRoute(isAppStart);

    if (isServiceAccountConfig(chosen.config))
        postVPNTransition({.event = "service-channel", .stage = "raised", .elapsedSec = serviceChannelUptime()});
    tunnelLog("Protocol: %s, Config length: %d", found.protocol, chosen.config.size());
    tunnelLog("Config: %s", LogRedaction::uri(chosen.config));
    tunnelLog("Starting TrustZuriru with full config parsing...");
    return chosen;
}

void StartConfiguration::takePendingAssignment()
{
    auto pending = PendingAssignment::stored();
    if (!pending)
        return;
    if (isObsolete(*pending)) {
        PendingAssignment::dropIf(pending->config);
        return;
    }
    const QString assigned = TrustZuriruConfig::addingStoredEntryCredentials(pending->config);
    if (isServiceAccountConfig(config) || assigned == config || lacksCredentials(assigned))
        return;
    if (pending->isSpent()) {
        tunnelLog("Dropping the pending assignment (failures=%d, age=%ds) — raising on the app's own config",
                  pending->failures, qint64(Clock::shared().now() - pending->at));
        PendingAssignment::dropIf(pending->config);
        return;
    }
    tunnelLog("Applying the server-assigned config from App Group (pending assignment)");
    // Counted beforehand, so that an assignment that kills the process is used up too.
    pending->failures = PendingAssignment::countAttempt();
    tunnelLog("Pending assignment: attempt %d/%d", pending->failures,
              ClientPolicy::count("pendingAssignmentMaxFailures"));
    config = assigned;
    assignment = pending;
}

void StartConfiguration::keepToChannelWindow(bool hasOptions)
{
    const auto verdict = serviceChannelCapCheck(config);
    const auto uptime = serviceChannelUptime();
    if (verdict.kind == ServiceChannelCapVerdict::cut) {
        tunnelLog("Service channel: window elapsed with no personal config — refusing to raise it");
        postReconnect("refuse", uptime);
        leaveServiceChannel();
        ZuriruFailRecord::recordStartRefusal("service_expired", hasOptions);
        throw ProviderErrors::unavailable();
    }
    if (verdict.kind == ServiceChannelCapVerdict::handOver) {
        tunnelLog("Service channel: window elapsed — handing this session to the person's own config");
        handOverToPersonalConfig(verdict.config);
        postReconnect("swap", uptime);
        config = TrustZuriruConfig::addingStoredEntryCredentials(verdict.config);
        assignment.reset();
    }
}

void StartConfiguration::leaveFailedEntry()
{
    const auto rotation = rotateRecentlyFailedEntry(config);
    if (!rotation)
        return;
    tunnelLog("Entry %d failed recently — moving to entry %d of the stored entries block", rotation->failedEntry,
              rotation->newEntry);
    config = rotation->config;
    cause = "entry_replaced";
}

void StartConfiguration::chooseRoute(bool isAppStart)
{
    const QString network = SystemStartRoute::networkKind();
    const auto decision = SystemStartRoute::choose(config, isAppStart, network);
    if (decision.routeReason) {
        tunnelLog("System start: %s on %s — moving to %s", *decision.routeReason, network.isEmpty() ? "?" : network,
                  *decision.address);
    }
    config = decision.config;
    systemStartAddr = decision.address;
    chosenAt = Clock::shared().now();
}

void StartConfiguration::noteAssignmentApplied() const
{
    if (assignment && PendingAssignment::dropIf(assignment->config))
        tunnelLog("Pending assignment applied and cleared");
}

void StartConfiguration::noteAssignmentFailed() const
{
    if (!assignment)
        return;
    if (assignment->failures < ClientPolicy::count("pendingAssignmentMaxFailures")) {
        tunnelLog("Pending assignment failed %d× — kept for one more attempt", assignment->failures);
    } else if (PendingAssignment::dropIf(assignment->config)) {
        tunnelLog("Pending assignment failed %d× — dropped; the next raise uses the app's own config",
                  assignment->failures);
    }
}
