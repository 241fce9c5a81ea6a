// The application: an icon in the tray, and the windows that it opens.

#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/Desktop.h"
#include "Platform/desktop/Quitting.h"
#include "Platform/desktop/SingleInstance.h"
#include "Platform/desktop/Tray.h"
#include "Platform/log/Logger.h"
#include "Platform/process/Program.h"
#include "Platform/tasks/TaskOwner.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/hosts/SignedAPIHosts.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVICore/tunnel/AppGroupHygiene.h"
#include "TAVICore/tunnel/ZuriruLifeRecord.h"
#include "TAVICore/tunnel/ZuriruLogFiles.h"
#include "TAVIONE/connection/PermissionExplainer.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/locations/LocationSwitchCoordinator.h"
#include "TAVIONE/locations/VPNLocationService.h"
#include "TAVIONE/protection/DNSProtectionUploader.h"
#include "TAVIONE/restricted/RestrictedNetworkDetector.h"
#include "TAVIONE/shell/MacQuitCoordinator.h"
#include "TAVIONE/shell/MenuBarIcon.h"
#include "TAVIONE/shell/Presence.h"
#include "TAVIONE/shell/Shortcuts.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"
#include "TAVIUIKit/theme/Appearance.h"

#include <QApplication>
#include <QIcon>
#include <QQuickWindow>

/// Before anything reads or saves a token.
static void prepareAccount()
{
    SharedAuthKeychain::setAppPrefix("com.tavione.vpn");
    start([]() -> Task<> {
        co_await SharedAuthKeychain::waitForStoredSession();
        SharedAuthKeychain::migrateToNamespaced();
    });
    VPNEntries::shared().enabled = SignedAPIHosts::shared().enabled;
}

static void prepareConnection()
{
    moveZuriruLogsToDocuments();
    if (const auto deaths = takeUnreportedZuriruDeaths(); deaths.count > 0) {
        ClientEventQueue::shared().track(
            {.event = "zuriru_died_silently", .reason = deaths.lastStopReason, .context = {{"count", deaths.count}}});
    }
    // There is no explanation to show before the VPN service's own question.
    VPNManager::shared().explainer().install({[]() -> Task<> { co_return; }});
    LocationSwitchCoordinator::restoreAfterInterruptedSwitch();
    RestrictedNetworkDetector::shared().start();
    DNSProtectionUploader::shared().start();
    APIClient::shared().vpnLocationChangedHandler = [](const VPNLocationChanged &change) {
        VPNLocationService::shared().handleLocationChanged(change);
    };
}

static void tellThatNothingIsKept(bool isRefused)
{
    if (isRefused) {
        MacFeedbackCenter::shared().show({.kind = SystemMessageKind::Error,
                                          .title = localized("settings_not_kept_title"),
                                          .message = localized("settings_not_kept_message"),
                                          .primaryLabel = localized("ok")});
    }
}

int main(int argc, char **argv)
{
    QApplication::setApplicationName("TAVIONE");
    QApplication::setQuitOnLastWindowClosed(false);
    const QApplication application(argc, argv);
    QApplication::setWindowIcon(QIcon(":/TAVIONE.svg"));
    // Waking a graphics card takes longer than all that our windows draw, and more memory than the rest of the program.
    if (!qEnvironmentVariableIsSet("QT_QUICK_BACKEND"))
        QQuickWindow::setGraphicsApi(QSGRendererInterface::Software);

    const auto links = application.arguments().mid(1);
    const SingleInstance instance("tavione");
    if (!instance.isFirst())
        return instance.handOver(links) ? 0 : 1;

    const World world;
    Logger::setSubsystem(Program::shared().identifier);
    AppGroupHygiene::sweep();
    Desktop::shared().ownSchemes = {BrandConfig::current().urlScheme, BrandConfig::current().urlSchemeApp};
    LocalizationManager::shared();
    prepareAccount();
    prepareConnection();
    applyAppAppearance(appThemeIsDark());
    MacQuitCoordinator::shared();
    const auto refusals =
        World::shared<DefaultsSuites>().isRefused.observe(tellThatNothingIsKept, Published<bool>::SkipRepeats);
    QObject::connect(&Quitting::shared(), &Quitting::decided, &application, [] { QCoreApplication::exit(); });

    const Shortcuts shortcuts;
    const Presence presence;
    QObject::connect(&instance, &SingleInstance::reopened, &presence, [] { Presence::open(); });
    QObject::connect(&instance, &SingleInstance::linksArrived, &presence, Presence::open);
    if (!links.isEmpty())
        Presence::open(links);

    std::optional<MenuBarIcon> icon;
    const auto tray = Tray::shared().isThere.observe([&icon](bool isThere) {
        if (isThere && !icon)
            icon.emplace();
    });
    return application.exec();
}
