#include "TAVIONE/signin/AccountData.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/tasks/Timing.h"
#include "Platform/values/Messages.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/account/OfflineAccountCache.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/notifications/NotificationPermissionReporter.h"
#include "TAVIONE/bypass/BypassSettingsManager.h"
#include "TAVIONE/bypass/SiteIconStore.h"
#include "TAVIONE/chat/AIChatViewModel.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/notifications/HostedManager.h"
#include "TAVIONE/notifications/NotificationManager.h"
#include "TAVIONE/protection/DNSProtectionModel.h"
#include "TAVIONE/statistics/StatisticsDiskCache.h"
#include "TAVIONE/widget/VPNWidgetSnapshotWriter.h"
#include "TAVIUIKit/signin/MailedCode.h"

/// The rest of a sign-out removes more meanwhile. A disk that was full may keep traces, which the next start erases.
static Task<bool> eraseTracesAfter(Task<bool> profileIsEmpty)
{
    co_await profileIsEmpty.ended();
    const bool areErased = World::shared<DefaultsSuites>().eraseTraces();
    co_return profileIsEmpty.result() && areErased;
}

TaskOwner::Started<bool> forgetAccountData()
{
    const auto profileIsEmpty = VPNManager::shared().config().eraseAllTraces();
    ServiceChannelGate::clearAccountRecord();
    SubscriptionStore::shared().clearAllForCacheReset();
    VPNEntries::shared().clear();
    VPNLocationService::shared().forgetChoice();
    VPNLocationService::shared().forgetList();

    BypassSettingsManager::shared().forget();
    DNSProtectionModel::shared().forget();

    UserRoleCache::clear();
    UserProfileCache::clear();
    UserDevicesCache::clear();
    CurrentDeviceRow::clear();
    AuthIdentityCache::clear();
    OfflineAccountCache::clear();
    LastMailedCode::shared().forget();

    HostedManager::deleteToken();
    NotificationManager::shared().forgetHistory();
    NotificationPermissionReporter::clearCache();
    AppGroup::defaults().remove("nse_pending_notifications");

    StatisticsDiskCache::forget();
    VPNWidgetSnapshotWriter::shared().forget();
    SiteIconStore::shared().purgeUserIcons();
    AIChatViewModel::shared().forget();
    Defaults::standard().removeAll({"user_id", "user_email", "lastSpeedTestResult", "speedTestHistory",
                                    "cloudflareInfo", "aiChatMessages", "aiChatSessionId"});
    return start(eraseTracesAfter(profileIsEmpty));
}

void AccountArrival::fetchAccountData()
{
    fetchingAgain_ = Clock::shared().after(1min, [this] { fetchWhatIsMissing(); });
    constexpr auto longestWait = 3s;
    const QList<Task<>> fetches{BypassSettingsManager::shared().refresh(), DNSProtectionModel::shared().loadAnew()};
    VPNManager::shared().config().accountArrival = tasks_.start([=]() -> Task<> {
        try {
            co_await withTimeout(longestWait, all(fetches));
        } catch (const std::exception &) {
            AppLogger::vpn.info("The account's rules have not come in time: a tunnel may start without them");
        }
    });
}

static bool lacksAccountData()
{
    return CurrentAccount::shared().isSignedIn()
        && (!BypassSettingsManager::shared().isRead() || !DNSProtectionModel::shared().state());
}

void AccountArrival::fetchWhatIsMissing()
{
    fetchingAgain_.stop();
    if (!lacksAccountData() || VPNManager::shared().status.get() != VPNStatus::connected)
        return;
    fetchingAgain_ = Clock::shared().after(1min, [this] { fetchWhatIsMissing(); });
    if (!BypassSettingsManager::shared().isRead())
        BypassSettingsManager::shared().refresh();
    if (!DNSProtectionModel::shared().state())
        DNSProtectionModel::shared().loadAnew();
}

/// Waits for a protection that is on its way, so that both share one reconnect.
static Task<> reconnectForBypass()
{
    auto &protection = DNSProtectionModel::shared();
    while (protection.isLoading())
        co_await protection.load().ended();
    protection.reconnectIfBehind();
}

AccountArrival::AccountArrival()
{
    observations_.push_back(CurrentAccount::shared().state.observe(
        [this](const auto &) {
            if (CurrentAccount::shared().isSignedIn())
                fetchAccountData();
        },
        Published<CurrentAccount::State>::SkipFirst));
    observations_.push_back(VPNManager::shared().status.observe(
        [this](const VPNStatus &status) {
            if (status == VPNStatus::connected)
                BypassSettingsManager::shared().sendAnew();
            fetchWhatIsMissing();
        },
        Published<VPNStatus>::SkipRepeats | Published<VPNStatus>::SkipFirst));
    observations_.push_back(observe<BypassSettingsWereRead>([this] { tasks_.start(reconnectForBypass()); }));
    if (lacksAccountData())
        fetchAccountData();
}
