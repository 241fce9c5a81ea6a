#include "TAVIONE/launch/Presence.h"

#include "Platform/desktop/Quitting.h"
#include "Platform/desktop/Tray.h"
#include "Platform/keychain/Keychain.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/launch/MacQuitCoordinator.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/MacWindowManager.h"

Presence::Presence()
{
    tray_ = Tray::shared().isThere.observe(
        [this](bool isThere) {
            trayGoneAt_ = Clock::shared().uptime();
            waitingForTray_ = isThere ? Timer() : Clock::shared().after(trayPatience, showIfUnseen);
        },
        Published<bool>::SkipRepeats);
    // In a later turn: the window that closes may be giving way to another.
    connect(&MacWindowManager::shared(), &MacWindowManager::windowClosed, this, &Presence::endIfUnseen,
            Qt::QueuedConnection);
    question_ = observe<AskedToReturn>([this](const AskedToReturn &) { endIfUnseen(); });
    connect(&Quitting::shared(), &Quitting::declined, this, showIfUnseen);
}

void Presence::open(const QStringList &links)
{
    MacQuitCoordinator::shared().callOff();
    Keychain::shared().hurry();
    // The main window would close the settings, to which a link may lead.
    const bool keepsSettings = !links.isEmpty() && MacWindowManager::shared().window(MacWindowManager::Settings);
    FirstRunCoordinator::shared().open(keepsSettings ? MacWindowManager::Settings : MacWindowManager::Main);
    for (const auto &link : links)
        post(LinkArrived{link});
}

void Presence::endIfUnseen()
{
    if (!FirstRunCoordinator::shared().isUnseen())
        return;
    const auto now = Clock::shared().uptime();
    const auto patience = lateTrayPatience - (now - trayGoneAt_);
    // A busy computer shows its tray late. With the VPN on, the person is asked first, which doesn't wait. When the
    // patience is over, rounding may leave a trace of it.
    if (now - startedAt_ >= 60s || patience <= 1ms || !VPNManager::shared().status->isDown())
        return Quitting::shared().request();
    waitingForTray_.stop();
    end_ = Clock::shared().after(patience, [this] {
        // The widget may have raised the VPN meanwhile, and a question out of nothing would only confuse.
        if (VPNManager::shared().recovery().isIdle())
            endIfUnseen();
        else
            showIfUnseen();
    });
}

void Presence::showIfUnseen()
{
    // The tray may come while the keyring is still asking for its password.
    FirstRunCoordinator::shared().whenSessionIsKnown([] {
        if (FirstRunCoordinator::shared().isUnseen())
            FirstRunCoordinator::shared().open();
    });
}
