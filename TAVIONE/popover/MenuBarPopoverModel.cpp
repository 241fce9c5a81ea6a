/*
 * Ties the work of panel and main window to being on screen and to the account. Both setShown and
 * a change of account lead to followAccount, which cancels the tasks of the visit and starts those
 * that fit: refreshing and polling when signed in, a sign-in otherwise. Account and label are read
 * afresh at each call, so signalling a change is enough to update them.
 */
#include "TAVIONE/popover/MenuBarPopoverModel.h"

#include "Platform/desktop/Quitting.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/account/UserProfile.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/prompts/PushPermissionGate.h"
#include "TAVIONE/account/MacAccountModel.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/messages/LifecycleCoordinator.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIONE/signin/DeviceSignIn.h"

namespace {

/// Panel and main window count their visits together.
struct Visits {
    int count = 0;
};

} // namespace

MenuBarPopoverModel::MenuBarPopoverModel()
{
    // Without the first value, nothing is followed during construction; without repeats, an
    // unchanged state doesn't restart the visit's tasks.
    constexpr int changes = Published<bool>::SkipFirst | Published<bool>::SkipRepeats;
    account_ = CurrentAccount::shared().state.observe([this](const auto &) { followAccount(); }, changes);
    connect(&MacAccountModel::shared(), &MacAccountModel::profileChanged, this, &MenuBarPopoverModel::changed);
    language_ = Texts::shared().language.observe([this](const QString &) { Q_EMIT changed(); });
}

void MenuBarPopoverModel::setShown(bool shown)
{
    // Setting the same value again would otherwise restart the tasks and count another visit.
    if (std::exchange(isShown_, shown) == shown)
        return;
    // Not owned by visit_, so hiding the view doesn't cancel it.
    if (shown && isSignedIn())
        start(DeviceSignIn::bootstrapSignedInSession());
    followAccount();
}

void MenuBarPopoverModel::followAccount()
{
    // Cancelling comes first in every case; for a hidden view nothing is started afterwards.
    visit_.cancelAll();
    if (isShown_ && isSignedIn())
        keepFresh();
    else if (isShown_)
        visit_.start(FirstRunCoordinator::shared().signInOrGiveWay());
    Q_EMIT changed();
}

void MenuBarPopoverModel::keepFresh()
{
    // The first visit of either window finds 0 and counts as a cold start; the next finds 1 and
    // counts as a return, even in the other window. A sign-in while shown counts as a visit too.
    const bool isFirst = World::shared<Visits>().count++ == 0;
    visit_.start(PushPermissionGate::shared().refresh(isFirst ? PushPermissionGate::coldStart
                                                              : PushPermissionGate::foregroundReturn));
    visit_.start(LifecycleCoordinator::shared().evaluateOnOpen());
    visit_.start(VPNLocationService::shared().pollWhileScreenShown());
}

bool MenuBarPopoverModel::isSignedIn()
{
    return CurrentAccount::shared().isSignedIn();
}

// Falls back from the name to the displayable email, and from there to a general word.
QString MenuBarPopoverModel::accountLabel()
{
    const auto user = KeychainHelper::shared().getUserInfo().value_or(UserInfo());
    const auto name = user.name.value_or("");
    return name.isEmpty() ? PlaceholderEmail::display(user.email).value_or(localized("account")) : name;
}

void MenuBarPopoverModel::openSettings()
{
    MacWindowManager::shared().showSettingsWindow();
}

void MenuBarPopoverModel::openProtectionSettings()
{
    MacWindowManager::shared().openSettings("protection");
}

void MenuBarPopoverModel::openMainWindow()
{
    MacWindowManager::shared().showMainWindow();
}

void MenuBarPopoverModel::quit()
{
    Quitting::shared().request();
}
