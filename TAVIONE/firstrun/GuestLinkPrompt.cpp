#include "TAVIONE/firstrun/GuestLinkPrompt.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/account/UserProfile.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/events/Telemetry.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIUIKit/signin/MailedCode.h"

constexpr auto shownKey = "tavi.guestLinkPrompt.lastShownAt";

static bool isDue()
{
    if (!FirstRunCoordinator::shared().isFirstRunOver()
        || MacWindowManager::shared().window(MacWindowManager::GuestLinkPrompt))
        return false;
    const auto profile = UserProfileCache::load();
    const Seconds interval(ClientPolicy::value("guestLinkPromptIntervalSec"));
    const auto age = Clock::shared().ageOf(Defaults::standard().get<double>(shownKey)).value_or(interval);
    // The stored profile is older than a link that was finished after its window had closed. And who has closed that to
    // read the mail needs it again for the code.
    return profile && profile->isDeviceAccount() && !AuthIdentityCache::hasLinkedIdentity()
        && (age >= interval || LastMailedCode::shared().get().isGood());
}

GuestLinkPrompt &GuestLinkPrompt::shared()
{
    return World::shared<GuestLinkPrompt>();
}

GuestLinkPrompt::GuestLinkPrompt()
{
    const auto goOn = [this] {
        if (const auto reason = std::exchange(waiting_, {}))
            maybeShow(*reason);
    };
    // In a later turn: the panel may be giving way to one of the windows that come first.
    connect(&MacWindowManager::shared(), &MacWindowManager::panelClosed, this, goOn, Qt::QueuedConnection);
    connect(&FirstRunCoordinator::shared(), &FirstRunCoordinator::decided, this, goOn, Qt::QueuedConnection);
    account_ = CurrentAccount::shared().state.observe([this](const auto &) { closeIfSafe(); },
                                                      Published<CurrentAccount::State>::SkipFirst);
}

/// The account may have been joined with one that is safe on another device, or linked by a request whose answer was
/// lost.
void GuestLinkPrompt::closeIfSafe()
{
    if (AuthIdentityCache::hasLinkedIdentity())
        close();
}

void GuestLinkPrompt::close()
{
    FirstRunCoordinator::shared().closeFinished(MacWindowManager::GuestLinkPrompt);
}

void GuestLinkPrompt::skip()
{
    LastMailedCode::shared().forget();
    close();
}

void GuestLinkPrompt::maybeShow(const QString &reason)
{
    closeIfSafe();
    if (!isDue())
        return;
    if (!FirstRunCoordinator::shared().hasLaunchDecided() || FirstRunCoordinator::shared().isUnseen()
        || MacWindowManager::shared().isPanelOpen()) {
        waiting_ = reason;
        return;
    }
    Defaults::standard().set(shownKey, Clock::shared().now());
    if (ClientPolicy::value("showAccountNotices") < 0.5)
        return AppLogger::auth.info("macOS: guest link prompt suppressed by policy");
    MacWindowManager::shared().showGuestLinkPromptWindow();
    Telemetry::screen("guest_link_prompt");
    AppLogger::auth.info("macOS: guest link prompt raised (%s)", reason);
}
