#include "TAVIONE/launch/DeepLinkRouter.h"

#include "Platform/desktop/Desktop.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/updates/Updater.h"

static void route(const QString &host, const QString &path)
{
    const auto open = [&](MacWindowManager::Kind window) {
        FirstRunCoordinator::shared().open(window, [host] { AppLogger::hosted.info("Navigating to: %s", host); });
    };
    if (host == "home" || host == "speedtest")
        open(MacWindowManager::Main);
    else if (host == "servers")
        open(MacWindowManager::ServerPicker);
    else if (host == "account" || host == "settings" || (host == "legal" && (path == "/privacy" || path == "/terms")))
        open(MacWindowManager::Settings);
    else if (host == "update")
        Updater::shared().openStore();
    else if (!host.isEmpty() && host != "legal")
        AppLogger::hosted.error("Unknown deep link host: %s", host);
}

void DeepLinkRouter::handle(const QString &link)
{
    // Not QUrl, which changes the case of scheme and host.
    static const QRegularExpression form(R"(^([A-Za-z][A-Za-z0-9+.-]*):(?://(?:[^/?#]*@)?([^/?#:]*)[^/?#]*)?([^?#]*))");
    const auto parts = form.match(link);
    if (!parts.hasMatch())
        return AppLogger::hosted.error("Invalid deep link URL");
    const QString scheme = parts.captured(1), host = parts.captured(2);
    // The rest may sign somebody in.
    AppLogger::hosted.info("Handling deep link: %s://%s", scheme, host);
    if (scheme == BrandConfig::current().urlScheme)
        route(host, parts.captured(3));
    else if (scheme == "http" || scheme == "https")
        Desktop::shared().openPrivately(link);
}
