#include "TAVIONE/widget/VPNWidgetSnapshotWriter.h"

#include "Platform/log/Logger.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVICore/widget/WidgetReloads.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIWidgetCore/lookup/GeoFetcher.h"
#include "TAVIWidgetCore/snapshot/VPNWidgetSnapshot.h"
#include "TAVIWidgetCore/snapshot/WidgetLabels.h"

namespace {

const Logger logger("widget-refresher");
/// For so long after a change, traffic may still take the old way.
constexpr auto settleTime = 3s;
/// The widget believes in a connect for a minute, since the application may have been killed.
constexpr auto repeatInterval = 20s;

bool isUp()
{
    return VPNManager::shared().status.get() == VPNStatus::connected;
}

bool isShownUp()
{
    return VPNManager::shared().displayStatus() == VPNStatus::connected;
}

void handOverLanguage(int)
{
    setWidgetLanguageCode(LocalizationManager::shared().currentLanguageCode());
    reloadAllTimelines();
}

} // namespace

VPNWidgetSnapshotWriter &VPNWidgetSnapshotWriter::shared()
{
    return World::shared<VPNWidgetSnapshotWriter>();
}

void VPNWidgetSnapshotWriter::install()
{
    if (std::exchange(didInstall_, true))
        return;
    GeoProvider::allow();
    observations_.push_back(LocalizationManager::shared().languageVersion.observe(handOverLanguage));
    tasks_.start(follow());
}

Task<> VPNWidgetSnapshotWriter::follow()
{
    // Before that, a running tunnel looks like none.
    co_await VPNManager::shared().waitForVPNManagerReady();

    monitor_.emplace([this] { refresh("network-change"); });
    observations_.push_back(VPNManager::shared().effectiveStatus.observe([this](const auto &) { statusChanged(); }));
    const auto changed = [this] { accountChanged(); };
    observations_.push_back(observe<AuthTokenSaved>(changed));
    // A keyring that opens late shows a session, although no token is saved.
    observations_.push_back(CurrentAccount::shared().state.observe([changed](const auto &) { changed(); },
                                                                   Published<CurrentAccount::State>::SkipFirst));
    observations_.push_back(observe<AuthTokenExpired>(changed));
    observations_.push_back(observe<UserDidLogout>(changed));
    refresh("launch");
}

void VPNWidgetSnapshotWriter::uninstall()
{
    tasks_.endAll();
    observations_.clear();
    monitor_.reset();
    statusDebounce_ = {};
    repeat_ = {};
    if (auto snapshot = VPNWidgetSnapshot::load(); snapshot && std::exchange(snapshot->isConnecting, false)) {
        snapshot->save();
        reloadAllTimelines();
    }
}

void VPNWidgetSnapshotWriter::forget()
{
    VPNWidgetSnapshot::clear();
    reloadAllTimelines();
    if (monitor_)
        statusDebounce_ = Clock::shared().after(0s, [this] { accountChanged(); });
}

void VPNWidgetSnapshotWriter::accountChanged()
{
    if (!clearedForNoAccount() && !VPNWidgetSnapshot::exists())
        statusChanged();
}

void VPNWidgetSnapshotWriter::statusChanged()
{
    if (clearedForNoAccount())
        return;
    writeStatus();
    const auto shown = VPNManager::shared().displayStatus();
    logger.info("Status optimistic: vpn=%d status=%s", shown == VPNStatus::connected, shown.displayText());
    statusDebounce_ =
        Clock::shared().after(settleTime, [this, shown] { refresh("vpn-status-" + shown.displayText()); });
}

void VPNWidgetSnapshotWriter::writeStatus()
{
    write(VPNWidgetSnapshot::load().value_or(VPNWidgetSnapshot()).geoWhile(isShownUp()));
}

void VPNWidgetSnapshotWriter::refresh(const QString &reason)
{
    if (clearedForNoAccount())
        return;
    if (std::exchange(isRefreshing_, true)) {
        logger.info("Refresh follows the running one, reason=%s", reason);
        nextReason_ = reason;
        return;
    }
    tasks_.start(lookUp(reason));
}

Task<> VPNWidgetSnapshotWriter::lookUp(QString reason)
{
    const bool wasUp = isUp();
    logger.info("Refresh started: reason=%s, vpn=%d", reason, wasUp);
    const AccountEpoch asked;
    try {
        co_await TaviInfraConfig::refreshIfNeeded();
        const auto geo = co_await GeoFetcher::fetch();
        // The place that was found through the tunnel is not to be shown without it, nor the other way round.
        if (!clearedForNoAccount() && asked.isCurrent() && wasUp == isUp() && wasUp == isShownUp()) {
            write(geo);
            logger.info("Refresh OK: %s via %s", geo.primaryIP(), geo.providerID);
        }
    } catch (const GeoError &error) {
        logger.info("Refresh failed: %s", error.what());
    }
    isRefreshing_ = false;
    if (const auto next = std::exchange(nextReason_, std::nullopt))
        refresh(*next);
}

void VPNWidgetSnapshotWriter::write(const std::optional<GeoResult> &geo)
{
    const auto shown = VPNManager::shared().displayStatus();
    VPNWidgetSnapshot{shown == VPNStatus::connected, geo, Clock::shared().date(), shown == VPNStatus::connecting}
        .save();
    reloadAllTimelines();
    const auto repeat = [this] {
        if (!clearedForNoAccount())
            writeStatus();
    };
    repeat_ = shown == VPNStatus::connecting ? Clock::shared().after(repeatInterval, repeat) : Timer();
}

/// True when nobody is signed in; there is no snapshot then.
bool VPNWidgetSnapshotWriter::clearedForNoAccount() const
{
    if (KeychainHelper::shared().getToken())
        return false;
    if (VPNWidgetSnapshot::exists()) {
        VPNWidgetSnapshot::clear();
        reloadAllTimelines();
        logger.info("Snapshot cleared: no account");
    }
    return true;
}
