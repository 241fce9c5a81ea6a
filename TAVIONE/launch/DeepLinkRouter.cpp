#include "TAVIONE/launch/DeepLinkRouter.h"

#include "Platform/desktop/Desktop.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/updates/VersionGate.h"

namespace {

using enum MacWindowManager::Kind;

/// A place of the application that links name. One without a path takes what is left of its host's.
struct DeepLinkTarget {
    const char *name, *host, *path;
    MacWindowManager::Kind window;
};

constexpr DeepLinkTarget targets[]{
    {"home", "home", "", Main},
    {"servers", "servers", "", ServerPicker},
    {"account", "account", "", Settings},
    {"settingsNotifications", "settings", "/notifications", Settings},
    {"settingsProtocol", "settings", "/protocol", Settings},
    {"settings", "settings", "", Settings},
    {"speedTest", "speedtest", "", Main},
    {"privacyPolicy", "legal", "/privacy", Settings},
    {"terms", "legal", "/terms", Settings},
};

void route(const QString &host, const QString &path)
{
    const auto target = std::ranges::find_if(
        targets, [&](const auto &it) { return host == it.host && (!*it.path || path == it.path); });
    if (target != std::end(targets)) {
        FirstRunCoordinator::shared().open(target->window);
        AppLogger::hosted.info("Navigating to: %s", target->name);
    } else if (host == "update") {
        VersionGate::openStore();
    } else if (!host.isEmpty() && host != "legal") {
        AppLogger::hosted.error("Unknown deep link host: %s", host);
    }
}

} // namespace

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
