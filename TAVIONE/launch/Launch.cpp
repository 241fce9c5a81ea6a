#include "TAVIONE/launch/Launch.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/Desktop.h"
#include "Platform/desktop/Quitting.h"
#include "Platform/desktop/X11.h"
#include "Platform/notifications/Notifications.h"
#include "Platform/process/Program.h"
#include "Platform/tasks/Timing.h"
#include "Platform/texts/Texts.h"
#include "Platform/values/Until.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/events/AcquisitionAttribution.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/events/Telemetry.h"
#include "TAVICore/hosts/SignedAPIHosts.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/usage/TrafficLedger.h"
#include "TAVIONE/bypass/BypassSettingsManager.h"
#include "TAVIONE/connection/AutoConnect.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/BackgroundRefresh.h"
#include "TAVIONE/connection/config/DataIntegrityMonitor.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/location/UserGeoRefresher.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/recovery/StartNote.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/restricted/RestrictedNetworkDetector.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/launch/Activation.h"
#include "TAVIONE/launch/CoreReports.h"
#include "TAVIONE/launch/DeepLinkRouter.h"
#include "TAVIONE/launch/Leftovers.h"
#include "TAVIONE/launch/MacQuitCoordinator.h"
#include "TAVIONE/launch/Presence.h"
#include "TAVIONE/launch/SessionExpiry.h"
#include "TAVIONE/launch/Shortcuts.h"
#include "TAVIONE/messages/MacBottomSheetHost.h"
#include "TAVIONE/notifications/HostedManager.h"
#include "TAVIONE/notifications/NotificationManager.h"
#include "TAVIONE/notifications/VPNEventNotifier.h"
#include "TAVIONE/permission/MacPermissionGateHost.h"
#include "TAVIONE/protection/DNSProtectionModel.h"
#include "TAVIONE/protection/DNSProtectionUploader.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/SystemExtensionManager.h"
#include "TAVIONE/signin/AccountData.h"
#include "TAVIONE/signin/AuthAdapter.h"
#include "TAVIONE/telemetry/AnalyticsService.h"
#include "TAVIONE/updates/VersionGate.h"
#include "TAVIONE/widget/VPNWidgetSnapshotWriter.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"
#include "TAVIUIKit/theme/Appearance.h"

namespace {

void configureCore()
{
    Program::beginLog();
    // Before anything reads a token, as each event does.
    SharedAuthKeychain::setAppPrefix(Program::shared().brandIdentifier);
    LocalizationManager::shared();
    Keychain::shared().window = X11::focusedWindow;
    Desktop::shared().ownSchemes = {BrandConfig::current().urlScheme, BrandConfig::current().urlSchemeApp};
    VPNEntries::shared().enabled = SignedAPIHosts::shared().enabled;
    installCoreReports();
    auto &client = APIClient::shared();
    client.apiErrorLogger = AnalyticsService::logAPIError;
    client.vpnLocationChangedHandler = [](const VPNLocationChanged &change) {
        VPNLocationService::shared().handleLocationChanged(change);
    };
}

/// Settings that couldn't be written may still hold what belonged to the last account.
void followStoredUser()
{
    auto &keychain = KeychainHelper::shared();
    const auto last = keychain.getLastLoggedInUserId(), stored = SharedAuthKeychain::bestUserId();
    if (!last || !stored || last == stored)
        return;
    AuthAdapter::runAccountSwitchCleanup();
    keychain.saveLastLoggedInUserId(*stored);
    TrafficLedger::setUser(stored);
}

Task<> learnSession()
{
    co_await SharedAuthKeychain::open(Keychain::Asker::program);
    SharedAuthKeychain::migrateToNamespaced();
    followStoredUser();
    CurrentAccount::shared().publish();
}

void tell(SystemMessageKind kind, const QString &key, const QString &title, const QString &message)
{
    MacFeedbackCenter::shared().show(
        {.kind = kind, .title = title, .message = message, .primaryLabel = localized("ok"), .showsClose = true}, key);
}

} // namespace

Launch::Launch()
{
    configureCore();
    Leftovers::tidy();
    ClientEventQueue::shared().track({.event = "app_cold_launch"});
    startServices();
    watchNotices();
    showInterface();

    const auto sessionKnown = tasks_.start(learnSession());
    FirstRunCoordinator::shared().start(sessionKnown);
    tasks_.start(goOn(sessionKnown));
}

Launch::~Launch() = default;

void Launch::startServices()
{
    HostedManager::shared().configure();
    VersionGate::shared();
    MacBottomSheetHost::shared().start();
    AuthAdapter::shared();
    expiry_ = std::make_unique<SessionExpiry>();
    MacPermissionGateHost::shared();
    RestrictedNetworkDetector::shared().start();
    tasks_.start(SystemExtensionManager::shared().activateExtension());
}

void Launch::watchNotices()
{
    const auto &vpn = VPNManager::shared();
    const auto foreignVPN = [](int) {
        tell(SystemMessageKind::Notice, "foreign_vpn", localized("vpn_notice_other_vpn_title"),
             localized("vpn_error_other_vpn_active"));
    };
    const auto noInternet = [](int) {
        tell(SystemMessageKind::Notice, "no_internet", localized("vpn_no_internet_title"),
             localized("vpn_no_internet_body"));
    };
    const auto accountChange = [](int) {
        tell(SystemMessageKind::Notice, "account_change", localized("vpn_notice_account_change_title"),
             localized("vpn_notice_account_change_body"));
    };
    const auto nothingIsKept = [](bool isRefused) {
        if (isRefused) {
            tell(SystemMessageKind::Error, "settings_not_kept", localized("settings_not_kept_title"),
                 localized("settings_not_kept_message"));
        }
    };
    observations_.push_back(vpn.foreignVPNNoticeToken.observe(foreignVPN, Published<int>::SkipFirst));
    observations_.push_back(vpn.noInternetNoticeToken.observe(noInternet, Published<int>::SkipFirst));
    observations_.push_back(vpn.accountChangeNoticeToken.observe(accountChange, Published<int>::SkipFirst));
    observations_.push_back(observe<ChoiceMissed>([](const ChoiceMissed &missed) {
        tell(SystemMessageKind::Notice, "choice_missed", localized("vpn_notice_choice_missed_title"), missed.text);
    }));
    observations_.push_back(observe<ConnectionLost>([] {
        tell(SystemMessageKind::Notice, "connection_lost", localized("bg_reconnect_failed_title"),
             localized("vpn_notice_lost_body"));
    }));
    observations_.push_back(VPNLocationService::shared().selectedGroup().observe(
        [](const auto &) { MacFeedbackCenter::shared().withdraw("choice_missed"); }));
    observations_.push_back(
        World::shared<DefaultsSuites>().isRefused.observe(nothingIsKept, Published<bool>::SkipRepeats));
    observations_.push_back(vpn.status.observe([this](const VPNStatus &status) {
        if (status.isDown())
            MacFeedbackCenter::shared().withdraw("choice_missed");
        if (status != VPNStatus::connected)
            return;
        for (const auto *key :
             {"no_internet", "foreign_vpn", "account_change", "sysext_required", "connect_failed", "connection_lost"})
            MacFeedbackCenter::shared().withdraw(key);
        if (!VPNManager::shared().isOnServiceChannel())
            VPNEventNotifier::tunnelIsUp();
        // The VPN service may have come after the launch asked for it.
        if (auto &extension = SystemExtensionManager::shared(); !extension.isInstalled)
            tasks_.start(extension.activateExtension());
    }));
}

void Launch::showInterface()
{
    applyAppAppearance(appThemeIsDark());
    shortcuts_ = std::make_unique<Shortcuts>();
    presence_ = std::make_unique<Presence>();
    observations_.push_back(observe<LinkArrived>([](const LinkArrived &it) { DeepLinkRouter::handle(it.link); }));
    observations_.push_back(observe<NotificationClicked>([] { Presence::open(); }));
    MacQuitCoordinator::shared();
    auto &quitting = Quitting::shared();
    connect(&quitting, &Quitting::decided, this, [this] { tasks_.start(willTerminate()); });
    quitting.displayLost = [] {
        if (AutoConnect::isOn())
            return;
        // The next login would raise the tunnel again, or go on with its start.
        DesiredState::set(false, "app:displayLost");
        StartNote::takeLeftover();
    };
}

Task<> Launch::goOn(Task<> sessionKnown)
{
    co_await sessionKnown;
    tasks_.start(AutoConnect::atLaunch());

    co_await until(FirstRunCoordinator::shared().hasConsent, std::identity());
    arrival_ = std::make_unique<AccountArrival>();
    configurePushPermissionGate();
    setUpAppRatingPrompter();
    UserGeoRefresher::shared().install();
    VPNWidgetSnapshotWriter::shared().install();
    DNSProtectionUploader::shared().start();
    DNSProtectionModel::shared().reconnectIfBehind();
    BackgroundRefresh::shared().start();
    DataIntegrityMonitor::shared().start();
    tasks_.start(AcquisitionAttribution::shared().run(SharedAuthKeychain::getOrCreateDeviceId()));
    observations_.push_back(
        observe<ConfigResetRequested>([this] { tasks_.start(VPNManager::shared().forceRecoverConfig()); }));
    activation_ = std::make_unique<Activation>();
}

Task<> Launch::willTerminate()
{
    if (std::exchange(isEnding_, true))
        co_return;
    Telemetry::sessionEnd();
    // From here on only the widget raises the VPN, at the chosen location and not where it was tried last.
    if (auto &recovery = VPNManager::shared().recovery(); recovery.burst.connectAttemptNumber > 0)
        recovery.stopBurst("quit");
    ClientEventQueue::shared().persistNow();
    VPNManager::shared().entries().followChosenSource();
    try {
        // An armed profile would raise the tunnel again.
        if (!AutoConnect::isOn())
            co_await withTimeout<void>(2s, VPNManager::shared().standDownVPN("autoconnect_off_at_terminate"));
    } catch (const TimedOut &) {
        AppLogger::vpn.error("The VPN service did not answer in time: on-demand may still be armed");
    }
    try {
        co_await withTimeout(2s, BypassSettingsManager::shared().sendingLast());
    } catch (const std::exception &error) {
        AppLogger::vpn.error("The last bypass change may not have reached the service: %s", error.what());
    }
    VPNWidgetSnapshotWriter::shared().uninstall();
    Q_EMIT ended();
}
