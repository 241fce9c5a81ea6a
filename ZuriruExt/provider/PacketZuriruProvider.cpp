#include "ZuriruExt/provider/PacketZuriruProvider.h"

#include "Platform/json/Json.h"
#include "Platform/keychain/Keychain.h"
#include "Platform/log/LogRedaction.h"
#include "Platform/tunnel/TunnelEngine.h"
#include "Platform/values/EnumTexts.h"
#include "Platform/vpn/VPNProfile.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/catalogue/EntryProbe.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/tunnel/AppGroupHygiene.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/LivenessGiveUp.h"
#include "TAVICore/tunnel/ProfileDocument.h"
#include "TAVICore/tunnel/ProviderMessages.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/StartMarks.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "TAVICore/tunnel/ZuriruFailRecord.h"
#include "TAVICore/tunnel/ZuriruLifeRecord.h"
#include "ZuriruExt/channel/VPNTransition.h"
#include "ZuriruExt/provider/ProviderErrors.h"
#include "ZuriruExt/provider/TunnelLog.h"
#include "ZuriruExt/start/EngineHandOff.h"

namespace {

constexpr auto sweepPeriod = 30s;

void logEngineLine(TunnelEngine::LogLevel level, const QString &line)
{
    if (level <= TunnelEngine::LogLevel::warn)
        tunnelLog("TT[%s] %s", textOf(level), LogRedaction::secrets(line));
}

void refuseUnlessWishedAndPossible(bool hasOptions)
{
    if (DesiredState::get() == false) {
        tunnelLog("vpnShouldBeConnected = false — refusing this start");
        // On-demand knocks after a tunnel that gave up, whose reason says more.
        if (const auto last = ZuriruFailRecord::last(); hasOptions || !last || last->isStartRefusal())
            ZuriruFailRecord::recordStartRefusal("desired_off", hasOptions, "by=" + DesiredState::setter());
        throw ProviderErrors::switchedOff();
    }
    if (!TunnelEngine::shared().isInstalled()) {
        tunnelLog("ERROR: No tunnel engine is installed");
        ZuriruFailRecord::recordStartRefusal("no_engine", hasOptions);
        throw ProviderErrors::noEngine();
    }
}

/// Whether a start may need what lies in the keychain: an entry's credentials, or what takes the service channel's
/// place.
bool needsKeychain(const VPNSettings &profile)
{
    const auto config = appGroupZuriruConfig();
    return TrustZuriruConfig::entryNumber(config) || isServiceAccountConfig(config)
        || (config.isEmpty() && ProfileDocument::isOnEntry(profile.configuration));
}

/// A busy computer takes its time, and so does a person whom the keychain asks whether the tunnel may read there.
Task<> readKeychain()
{
    const Timer isSlow = Clock::shared().after(1s, StartMarks::keychainWaitBegan);
    const auto end = qScopeGuard(StartMarks::keychainWaitEnded);
    // With the token, the service channel fetches the person's own link.
    const QList needed{SharedAuthKeychain::entriesCredentials(), SharedAuthKeychain::personalConfig(),
                       SharedAuthKeychain::sessionToken()};
    co_await Keychain::shared().open(needed, Keychain::Asker::service);
}

} // namespace

PacketZuriruProvider::PacketZuriruProvider(TunnelHost &host) : host_(host)
{
    auto &engine = TunnelEngine::shared();
    engineLog_ = engine.observeLog(logEngineLine);
    dnsEvents_ = engine.observeDNSEvents([this](const QString &event) { dnsFilterSink_.handle(event); });
    networkSettings_ =
        engine.observeNetworkSettings([this](const auto &settings) { setZuriruNetworkSettings(settings); });
    givingUp_ = engine.observeGivingUp([this](const std::optional<VPNError> &error) {
        if (running_ && !error)
            running_->engineGaveUp();
        else
            host_.cancel(error.value_or(ProviderErrors::sessionLost()));
    });
}

Task<> PacketZuriruProvider::start(TunnelOptions options)
{
    DNSFilterEventSink::resetFilterState();
    ZuriruEntryRecord::clearAll();
    tunnelLog("PacketZuriruProvider: startZuriru called");
    markZuriruStarted();
    try {
        co_await raise(std::move(options));
    } catch (const VPNError &) {
        // No stop follows a start that failed.
        sweepTimer_.stop();
        markZuriruStopped(std::nullopt);
        throw;
    }
}

Task<> PacketZuriruProvider::raise(TunnelOptions options)
{
    const Seconds startedUptime = Clock::shared().uptime();
    const bool isAppStart = StartMarks::takeAppStart();
    refuseUnlessWishedAndPossible(options.has_value());
    LivenessGiveUp::forget();
    AppGroupHygiene::sweep();
    sweepTimer_ = Clock::shared().every(sweepPeriod, AppGroupHygiene::sweep);

    if (needsKeychain(host_.profile()))
        co_await readKeychain();
    const auto chosen = StartConfiguration::choose(host_.profile(), options, isAppStart);
    isServiceChannel_ = isServiceAccountConfig(chosen.config);
    const auto raised = co_await EngineHandOff::raise(chosen, host_.profile(), &profileOverride_);
    running_.emplace(host_, raised, startedUptime);
    if (isSleeping_)
        running_->sleep();
}

void PacketZuriruProvider::setZuriruNetworkSettings(std::optional<NetworkSettings> settings)
{
    if (settings && host_.profile().configuration.value("protocol") != "xray")
        settings->remoteAddress = "127.0.0.1";
    host_.setNetworkSettings(std::move(settings));
}

Task<> PacketZuriruProvider::stop(StopReason reason)
{
    running_.reset();
    dnsFilterSink_.flushNow();
    profileOverride_.clear();
    sweepTimer_.stop();
    AppGroupHygiene::sweep();
    tunnelLog("PacketZuriruProvider: stopZuriru, reason: %d", int(reason));
    markZuriruStopped(int(reason));
    // The application may have pointed the next start at the channel, while another tunnel was up or on its way.
    if (isServiceChannel_ && isServiceChannelUp()) {
        postVPNTransition({.event = "service-channel",
                           .stage = "closed",
                           .elapsedSec = serviceChannelUptime(),
                           .reason = QString("stop_%1").arg(int(reason))});
        leaveServiceChannel();
    }
    co_await TunnelEngine::shared().stop();
}

void PacketZuriruProvider::sleep()
{
    tunnelLog("Going to sleep — the watchdogs pause");
    isSleeping_ = true;
    if (running_)
        running_->sleep();
    TunnelEngine::shared().sleep();
}

void PacketZuriruProvider::wake()
{
    tunnelLog("Woken — the watchdogs come back");
    isSleeping_ = false;
    if (running_)
        running_->wake();
    TunnelEngine::shared().wake();
}

Task<std::optional<QByteArray>> PacketZuriruProvider::handleMessage(QByteArray message)
{
    if (const auto targets = EntryProbe::targets(message)) {
        const auto block = VPNEntries::shared().storedBlock().value_or(VPNEntriesBlock());
        co_return co_await EntryProbe::answer(EntryProbe::allowed(*targets, block));
    }
    if (message == ProviderMessage::getStats)
        co_return printJson(QJsonObject{{"status", "connected"}, {"protocol", "trusttunnel"}});
    if (message == ProviderMessage::ping)
        co_return "pong";
    co_return std::nullopt;
}
