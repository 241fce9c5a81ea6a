#include "ZuriruExt/start/EngineHandOff.h"

#include "Platform/tasks/TaskOwner.h"
#include "Platform/tunnel/TunnelEngine.h"
#include "Platform/vpn/VPNProfile.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "TAVICore/tunnel/ZuriruFailRecord.h"
#include "ZuriruExt/provider/TunnelFailures.h"
#include "ZuriruExt/provider/TunnelLog.h"
#include "ZuriruExt/start/EndpointCapture.h"
#include "ZuriruExt/start/EngineDocument.h"
#include "ZuriruExt/start/ZuriruProfileOverride.h"

namespace {

struct EngineFailure {
    VPNError error;
    qint64 innerMs = 0;
};

/// Nothing when the tunnel is up. Throws VPNError when no document can be made of the configuration.
Task<std::optional<EngineFailure>> startEngine(QString config, VPNSettings profile,
                                               ZuriruProfileOverride *profileOverride)
{
    ZuriruEntryRecord::recordStartedEntry(config);
    start(ZuriruEntryRecord::probeEntries(config));
    EndpointCapture capture;
    const QString document = co_await engineDocument(config, &capture);
    tunnelLog("Generated TOML config (%d chars)", document.size());
    profileOverride->set(document);
    ZuriruEntryRecord::clearLastEntry();
    const Seconds begun = Clock::shared().uptime();
    try {
        co_await TunnelEngine::shared().start(document, [=] { return profileOverride->apply(profile.configuration); });
    } catch (const VPNError &error) {
        profileOverride->clear();
        co_return EngineFailure{error, qint64((Clock::shared().uptime() - begun) / 1ms)};
    }
    co_return std::nullopt;
}

/// The service channel never takes the place of the person's own configuration.
bool mayFallBackOn(const VPNSettings &profile, const QString &rejected)
{
    const QString saved = profile.configuration.value("config");
    return !saved.isEmpty() && (!isServiceAccountConfig(saved) || isServiceAccountConfig(rejected));
}

} // namespace

Task<StartConfiguration> EngineHandOff::raise(StartConfiguration chosen, VPNSettings profile,
                                              ZuriruProfileOverride *profileOverride)
{
    auto failure = co_await startEngine(chosen.config, profile, profileOverride);
    if (failure)
        chosen.noteAssignmentFailed();
    if (failure && TunnelEngine::isRejection(failure->error) && mayFallBackOn(profile, chosen.config)) {
        tunnelLog("The engine rejected the chosen config — starting on the saved profile");
        chosen = {.config = *ZuriruProfileOverride::savedConfig(profile.configuration), .cause = "profile_fallback"};
        try {
            failure = co_await startEngine(chosen.config, profile, profileOverride);
        } catch (const VPNError &) {
            // The profile is no way out, so the rejection stands.
        }
    }
    if (failure) {
        TunnelFailures::startFailed(chosen.config, failure->error, failure->innerMs);
        throw failure->error;
    }
    tunnelLog("TrustZuriru tunnel started successfully");
    ZuriruFailRecord::clear();
    chosen.noteAssignmentApplied();
    co_return chosen;
}
