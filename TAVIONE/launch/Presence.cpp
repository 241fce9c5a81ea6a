#include "TAVIONE/launch/Presence.h"

#include "Platform/desktop/Quitting.h"
#include "Platform/desktop/Tray.h"
#include "Platform/keychain/Keychain.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/launch/MacQuitCoordinator.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/MacWindowManager.h"

Presence::Presence()
{
    tray_ = Tray::shared().isThere.observe(
        [this](bool isThere) {
            waitingForTray_ = isThere ? Timer() : Clock::shared().after(trayPatience, showIfUnseen);
        },
        Published<bool>::SkipRepeats);
    // In a later turn: the window that closes may be giving way to another.
    const auto endIfUnseen = [] {
        if (FirstRunCoordinator::shared().isUnseen())
            Quitting::shared().request();
    };
    connect(&MacWindowManager::shared(), &MacWindowManager::windowClosed, this, endIfUnseen, Qt::QueuedConnection);
    connect(&Quitting::shared(), &Quitting::declined, this, showIfUnseen);
}

void Presence::open(const QStringList &links)
{
    MacQuitCoordinator::shared().callOff();
    Keychain::shared().hurry();
    FirstRunCoordinator::shared().open();
    for (const auto &link : links)
        post(LinkArrived{link});
}

void Presence::showIfUnseen()
{
    if (FirstRunCoordinator::shared().isUnseen())
        FirstRunCoordinator::shared().open();
}
