#include "TAVIONE/launch/Presence.h"

#include "Platform/desktop/Quitting.h"
#include "Platform/desktop/Tray.h"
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
    const auto &windows = MacWindowManager::shared();
    connect(&windows, &MacWindowManager::closedByPerson, this, [this] { closedByPerson_ = true; });
    // In a later turn: the window that closes may be giving way to another.
    connect(&windows, &MacWindowManager::windowClosed, this, &Presence::windowClosed, Qt::QueuedConnection);
    connect(&Quitting::shared(), &Quitting::declined, this, showIfUnseen);
}

void Presence::open(const QStringList &links)
{
    MacQuitCoordinator::shared().callOff();
    FirstRunCoordinator::shared().open();
    for (const auto &link : links)
        post(LinkArrived{link});
}

void Presence::windowClosed()
{
    if (!std::exchange(closedByPerson_, false))
        showIfUnseen();
    else if (FirstRunCoordinator::shared().isUnseen())
        Quitting::shared().request();
}

void Presence::showIfUnseen()
{
    if (FirstRunCoordinator::shared().isUnseen())
        FirstRunCoordinator::shared().open();
}
