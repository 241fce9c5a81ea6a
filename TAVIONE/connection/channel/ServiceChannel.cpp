/*
 * Keeps the state of the service channel, a tunnel on the bundled service account that serves
 * while a personal configuration is missing. evaluateServiceChannel() begins or ends a run
 * according to the configuration it is given. A run lives partly in members and partly in stored
 * marks, from which rehydrateServiceChannelState() can take it up again for a tunnel found
 * running. closeServiceChannel() leaves the channel by switching the live tunnel, or by lowering
 * it when there is nothing to switch to. recoverLostConfig() fetches a lost configuration through
 * the channel itself. Reports of a closing need their context gathered before the run's state is
 * erased.
 */
#include "TAVIONE/connection/channel/ServiceChannel.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/ConnectFailureText.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/network/NetworkPolicyStore.h"

// Keeps a stamp and a session ID that are already there, so marking a running channel again
// neither extends its window nor splits its session.
static void setMarks()
{
    ServiceChannelMarks::update([](ServiceChannelMarks &marks) {
        marks.active = true;
        if (marks.activatedAt <= 0)
            marks.activatedAt = Clock::shared().now();
        if (marks.sessionId.isEmpty())
            marks.sessionId = ServiceChannelMarks::newSessionId();
    });
}

static void clearMarks()
{
    ServiceChannelMarks::clear();
    APIClient::shared().setLimitedDirectIP({});
}

static void reportClosed(const QString &reason, const QString &result, const QJsonObject &context)
{
    ClientEventQueue::shared().track(
        {.event = "bundle_closed", .reason = reason, .cred = "k3", .result = result, .context = context});
}

bool ServiceChannel::isMarked()
{
    return isServiceChannelUp();
}

// The stored configuration comes first, then the URI of the current entry. So a failed fetch need
// not mean that there is nothing to switch to.
std::optional<QString> ServiceChannel::personalConfig() const
{
    if (const auto stored = storedPersonalConfig())
        return stored;
    const auto pick = manager_.entries().currentEntryPick();
    return pick ? std::optional(pick->uri) : std::nullopt;
}

void ServiceChannel::evaluateServiceChannel(const QString &config, bool configLost)
{
    if (isServiceAccountConfig(config))
        return beginRun(config, configLost);
    ClientEventQueue::shared().track({.event = "zuriru_bound_config", .state = "personal"});
    // This has to come before endRun(), which resets the start time that runContext()
    // dereferences.
    if (isOnBundledServiceAccount_ && bundleSessionStartedAt_)
        reportClosed("switched", "closed", runContext());
    endRun();
    savePersonalConfigForOnDemand(config);
}

void ServiceChannel::beginRun(const QString &config, bool configLost)
{
    isOnBundledServiceAccount_ = true;
    routes_ = configLost ? NetworkPolicyStore::shared().backendCIDRs() : QStringList();
    // Comes before the session ID is read, since it makes one where none is stored.
    setMarks();
    const auto sid = ServiceChannelMarks::stored().sessionId;
    // The exchange stands on the left so that it runs in either case. A known session with a start
    // time keeps it, and elapsedSec goes on counting; a new session, or a start time reset by a
    // fall, begins at zero.
    if (std::exchange(bundleSessionSid_, sid) != sid || !bundleSessionStartedAt_)
        bundleSessionStartedAt_ = Clock::shared().uptime();

    const auto generation = ServiceAccount::generationTag(config).value_or("unknown");
    QJsonObject context{{"sid", sid}};
    if (configLost)
        context["why"] = "config_lost";
    ClientEventQueue::shared().track({.event = "bundle_active", .cred = generation, .context = context});
    ClientEventQueue::shared().track({.event = "zuriru_bound_config", .state = generation});
    deadline_.arm();
}

void ServiceChannel::rehydrateServiceChannelState()
{
    if (!manager_.status->isActive() || isOnBundledServiceAccount_)
        return;
    const auto config = appGroupZuriruConfig();
    // The file may already name the configuration of the next start.
    if (ServiceChannelMarks::stored().active && !isServiceAccountConfig(config))
        beginRun(ServiceAccount::credential(), false);
    else if (!config.isEmpty())
        evaluateServiceChannel(config, false);
    if (!isOnBundledServiceAccount_)
        return;
    // Both ways into beginRun() above pass configLost as false, which leaves the routes empty, so
    // they are taken from the stored configuration here.
    routes_ = serviceChannelRoutes(appGroupZuriruConfig());
    useDirectAddress();
    AppLogger::vpn.error("Service channel found running — its deadline is armed, and will move the tunnel off it");
}

// The first address found wins: the policy's for the API host, then its first backend, then the
// service account's. With none of them, an address set earlier stays.
void ServiceChannel::useDirectAddress()
{
    const auto &store = NetworkPolicyStore::shared();
    for (const auto &address :
         {store.directIP(BrandInfo::apiHost()), store.current().firstBackendIP(), ServiceAccount::backendAddress()}) {
        if (address)
            return APIClient::shared().setLimitedDirectIP(address);
    }
}

void ServiceChannel::forget()
{
    endRun();
    manager_.profile().removeChannelDocument();
}

// Cancels the deadline's poll, so ChannelDeadline must not call anything that leads here from
// within poll(). bundleSessionSid_ is kept, so later reports can still name the session.
void ServiceChannel::endRun()
{
    isOnBundledServiceAccount_ = false;
    routes_.clear();
    bundleSessionStartedAt_.reset();
    deadline_.cancel();
    clearMarks();
}

/// Lets the next start raise this, or nothing. A source of the person's choice outlasts the channel.
void ServiceChannel::leaveToNextStart(const std::optional<QString> &personalConfig) const
{
    const auto imported = ImportedSource::stored();
    auto config = imported ? configText(imported) : std::nullopt;
    if (!config)
        config = personalConfig;
    if (config)
        manager_.config().repointZuriruMarker(*config);
    else
        manager_.config().removeZuriruMarker();
}

void ServiceChannel::clearServiceChannelMarks(const QString &personalConfig)
{
    // The marks describe the tunnel that is running, while the repointed configuration is for the
    // next start. Cleared under a live channel, they would make ChannelInsurance::run() return at
    // once and no longer try to leave it.
    const bool isLive = !manager_.status->isDown() && isOnServiceChannel();
    leaveToNextStart(personalConfig);
    // With the service account's own configuration, the next start is on the channel again, so it
    // stays marked and nothing is saved as personal.
    if (isServiceAccountConfig(personalConfig))
        return setMarks();
    if (isLive) {
        AppLogger::vpn.info("On-demand config is personal now, but the service channel is still live (%s) — its marks "
                            "stay until it is down",
                            manager_.status->label());
    } else {
        clearMarks();
    }
    savePersonalConfigForOnDemand(personalConfig);
}

QJsonObject ServiceChannel::withSessionId(QJsonObject context) const
{
    // There is no break, so the stored ID overrides the one in memory: with "a" in memory and "b"
    // stored, sid is "b"; with nothing stored it is "a".
    for (const auto &sid : {bundleSessionSid_, ServiceChannelMarks::stored().sessionId}) {
        if (!sid.isEmpty())
            context["sid"] = sid;
    }
    return context;
}

// Callers must first check that bundleSessionStartedAt_ is set. A start at 1000 s and an uptime of
// 1090.7 s give an elapsedSec of 90.
QJsonObject ServiceChannel::runContext() const
{
    return withSessionId({{"elapsedSec", qint64((Clock::shared().uptime() - *bundleSessionStartedAt_) / 1s)}});
}

// Call this before forget(), which clears the marks and with them the activation stamp. Without an
// uptime, "seconds" is left out rather than sent as 0.
QJsonObject ServiceChannel::closeContext() const
{
    const auto seconds = serviceChannelUptime();
    return withSessionId(seconds ? QJsonObject{{"seconds", *seconds}} : QJsonObject());
}

void ServiceChannel::reportStillActive() const
{
    if (bundleSessionStartedAt_)
        ClientEventQueue::shared().track({.event = "bundle_still_active", .context = runContext()});
}

void ServiceChannel::tunnelWentDown()
{
    if (!isOnServiceChannel())
        return;
    bundleSessionStartedAt_.reset();
    tasks_.start([this]() -> Task<> {
        // A connect that has begun meanwhile decides anew what the marks are.
        if (!isClosing_ && manager_.status->isDown()) {
            co_await closeServiceChannel("disconnected");
        } else if (isMarked()) {
            // With the stamp at 0, setMarks() writes a new one at the next start, so the time of
            // the fallen tunnel doesn't count against the window.
            ServiceChannelMarks::update([](ServiceChannelMarks &marks) { marks.activatedAt = 0; });
            AppLogger::vpn.info("Service channel down — activation stamp cleared, the next attempt gets a full window");
        }
    });
}

void ServiceChannel::personSwitchedOff()
{
    if (!isOnServiceChannel())
        return;
    const auto context = closeContext();
    if (const auto personal = personalConfig())
        clearServiceChannelMarks(*personal);
    else
        leaveToNextStart({});
    // clearServiceChannelMarks() leaves the marks in place while the tunnel is still live. This
    // removes them without waiting for the fall, since the run ends with the person's wish.
    forget();
    reportClosed("user_switched_off", "closed", context);
}

// Returns true when the channel was closed by this call, and false when there was none, when a
// switch is already closing it, or when the switch failed. With a personal configuration, a tunnel
// that is down needs just its records changed, and any other is switched. Without one, the tunnel
// is lowered and the next start is left with no more than an imported source.
Task<bool> ServiceChannel::closeServiceChannel(QString reason)
{
    if (!isOnServiceChannel() || isClosing_)
        co_return false;
    const auto context = closeContext();
    const auto personal = personalConfig();
    const bool isDown = manager_.status->isDown();
    if (personal && isDown) {
        // forget() goes first: clearServiceChannelMarks() sets the marks anew for a service
        // account's configuration, and forget() would erase them.
        forget();
        clearServiceChannelMarks(*personal);
        reportClosed(reason, "closed_channel_down", context);
        AppLogger::vpn.info("Service channel closed with the tunnel already down (%s)", reason);
        co_return true;
    }
    if (!personal) {
        if (manager_.status->isActive())
            manager_.disconnect(false);
        leaveToNextStart({});
    } else if (!co_await switchToClose()) {
        AppLogger::vpn.info("Service channel close incomplete — still on the bundle, marks left in place");
        reportClosed(reason, "incomplete_still_on_bundle", context);
        // The switch has lowered the tunnel and raised none: no later change of the status would close the channel.
        if (manager_.status->isDown())
            tunnelWentDown();
        co_return false;
    }
    forget();
    reportClosed(reason, "closed", context);
    AppLogger::vpn.info("Service channel closed (%s)", reason);
    co_return true;
}

/// Whether the tunnel has left the service account. The switch goes on whatever becomes of the caller.
Task<bool> ServiceChannel::switchToClose()
{
    isClosing_ = true;
    const auto switching = tasks_.start([this]() -> Task<> {
        co_await switchLiveZuriruToPersonal();
        // Until this is reset, tunnelWentDown() takes a fall as part of the switch and doesn't
        // close the channel on its own.
        isClosing_ = false;
    });
    co_await switching.ended();
    // evaluateServiceChannel() clears this flag when it is given a personal configuration. A
    // switch that found the status not connected, such as still connecting, leaves it set and
    // counts as incomplete.
    co_return !isOnBundledServiceAccount_;
}

Task<> ServiceChannel::switchLiveZuriruToPersonal()
{
    const auto isLive = [this] { return isOnBundledServiceAccount_ && manager_.status.get() == VPNStatus::connected; };
    if (!isLive())
        co_return;
    co_await refreshEntriesOnServiceChannel("switch_to_personal");
    // The refresh may take up to 10 s, in which the tunnel can have fallen or left the channel.
    if (!isLive())
        co_return;
    if (!personalConfig()) {
        AppLogger::vpn.info("On bundled service account but no personal config yet — staying on bundle");
        co_return;
    }
    AppLogger::vpn.info("Switching live tunnel: bundled service account → personal config");
    const auto whileDown = []() -> Task<> {
        // The address was the way through the channel; the new connect asks the service without it.
        APIClient::shared().setLimitedDirectIP({});
        co_return;
    };
    co_await manager_.flow().reconnect("switch_to_personal", {.whileDown = whileDown});
}

/// The entries come with a configuration, and are best had while the channel still reaches the service.
Task<> ServiceChannel::refreshEntriesOnServiceChannel(QString reason)
{
    const auto &entries = VPNEntries::shared();
    if (!entries.enabled || entries.current())
        co_return;
    QString result = "failed";
    try {
        storePersonalConfig((co_await withTimeout(10s, manager_.config().fetchConfigWithRetries(1, reason))).config);
        // "no_entries" means that a configuration came without current entries; "failed" stays
        // when the fetch threw or ran out of time.
        result = entries.current() ? "ok" : "no_entries";
    } catch (const std::exception &) {
        // The stored configuration will do.
    }
    ClientEventQueue::shared().track(
        {.event = "personal_config_gate", .state = "entries_refresh", .result = result, .detail = reason});
}

void ServiceChannel::recoverLostConfig()
{
    // The generation is taken at the call, so a connect that begins while the task waits shows up
    // as a disturbance.
    tasks_.start(fetchLostConfig(manager_.flow().connectGeneration()));
}

Task<> ServiceChannel::fetchLostConfig(int generation)
{
    auto &flow = manager_.flow();
    // The result can be ignored because the loop tests the status itself. The 60 s begin after
    // this wait: if the tunnel takes 20 s to come up, new attempts may start until 80 s after the
    // call.
    co_await manager_.waitForStatus(VPNStatus::connected, 30s);
    const auto deadline = Clock::shared().uptime() + 60s;
    std::exception_ptr failure;
    while (flow.isUndisturbedSince(generation) && manager_.status.get() == VPNStatus::connected
           && Clock::shared().uptime() < deadline) {
        failure = co_await manager_.config().fetchPersonalConfigThroughServiceChannel();
        // A null failure means success. A failure that can't change ends the loop early, as
        // further attempts would bring the same answer.
        if (!failure || !ServiceChannelGate::mayChange(failure))
            break;
        co_await sleep(4s);
    }
    // Leaving the channel for the person's own tunnel is a new connect. A channel that fell has brought none.
    if (!flow.isUndisturbedSince(generation))
        co_return;
    if (personalConfig()) {
        AppLogger::vpn.info("config_lost: personal config restored through the service channel");
        co_await flow.reconnect("config_restored");
        co_return;
    }

    AppLogger::vpn.error("config_lost: no personal config through the service channel — lowering it");
    manager_.disconnect(false);
    // Taken again after our own disconnect, so that the check below reacts to what others do from
    // here on.
    generation = flow.connectGeneration();
    // This comes before the tunnel is down, or its fall would close the channel under another reason.
    co_await closeServiceChannel("config_lost_failed");
    co_await manager_.waitForStatus(VPNStatus::disconnected, 12s);
    if (!flow.isUndisturbedSince(generation))
        co_return;
    Defeat defeat{.reason = "config_lost_failed"};
    // A failure that may still change leads to the sheet about the missing configuration; a final
    // one is shown as an error with its own text.
    if (ServiceChannelGate::mayChange(failure)) {
        manager_.raisePersonalConfigSheet();
    } else {
        defeat.shown = Defeat::error;
        defeat.errorText = connectFailureText(failure);
    }
    manager_.recovery().giveUp(defeat);
}
