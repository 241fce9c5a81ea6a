#include "TAVIONE/launch/MacQuitCoordinator.h"

#include "Platform/desktop/DesktopWindow.h"
#include "Platform/desktop/Quitting.h"
#include "Platform/tasks/Promise.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/shell/Questions.h"

MacQuitCoordinator &MacQuitCoordinator::shared()
{
    return World::shared<MacQuitCoordinator>();
}

MacQuitCoordinator::MacQuitCoordinator()
{
    Quitting::shared().decision = [this] { return decide(); };
}

/// Whether the person would lose a connection. Neither the service channel nor one that they are just ending counts.
static bool isPersonsConnection()
{
    const auto &vpn = VPNManager::shared();
    const bool isEnding = vpn.status.get() == VPNStatus::disconnecting && vpn.isSwitchedOff();
    return !isEnding && !vpn.isOnServiceChannel();
}

Task<bool> MacQuitCoordinator::decide()
{
    auto &vpn = VPNManager::shared();
    const bool isDown = vpn.status->isDown();
    // A connect that is still preparing, or between two attempts, would leave the wish behind, and the VPN come up
    // without us.
    if (isDown) {
        vpn.uiConnectTask.cancel();
        if (!vpn.recovery().isIdle())
            vpn.disconnect(false);
    }
    // Whoever asks again while the tunnel goes down doesn't want to wait.
    if (isQuitting_ || isDown)
        co_return true;
    if (!Quitting::shared().isSessionEnding() && isPersonsConnection()) {
        if (std::exchange(isAsking_, true)) {
            DesktopWindow::bringQuestion();
            co_return false;
        }
        const bool confirmed = co_await confirmQuitWhileConnected();
        isAsking_ = false;
        if (!confirmed)
            co_return false;
    }
    isQuitting_ = true;
    co_await disconnect();
    co_return isQuitting_ || Quitting::shared().isSessionEnding();
}

Task<bool> MacQuitCoordinator::confirmQuitWhileConnected()
{
    co_return co_await Questions::shared().ask({.title = localized("vpn_active_title"),
                                                .text = localized("vpn_quit_message"),
                                                .answers = {localized("disconnect_quit"), localized("cancel")}})
        == 0;
}

/// Waits until the tunnel is down, or for six seconds.
Task<> MacQuitCoordinator::disconnect()
{
    const Promise<> done;
    const Timer limit = Clock::shared().after(6s, [done] { done.finish(); });
    auto &vpn = VPNManager::shared();
    vpn.disconnect(false);
    const Observation down = vpn.status.observe([done](const VPNStatus &status) {
        if (status == VPNStatus::disconnected)
            done.finish();
    });
    co_await done;
}
