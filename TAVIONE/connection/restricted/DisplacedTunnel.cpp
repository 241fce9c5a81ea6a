#include "TAVIONE/connection/restricted/DisplacedTunnel.h"

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Until.h"
#include "TAVICore/account/CompleteSignIn.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/restricted/RestrictedAreaBootstrap.h"

/// One that is on its way counts too, but none that is on its way down after a switch-off. A service channel that is up
/// from an earlier try stands for the person's tunnel, if they have a configuration.
static bool hasOwnTunnel()
{
    const auto &manager = VPNManager::shared();
    return !manager.isSwitchedOff() && !manager.recovery().isIdle()
        && (!manager.isOnServiceChannel() || manager.channel().personalConfig());
}

DisplacedTunnel::DisplacedTunnel()
    : wasThere_(hasOwnTunnel()), userOffCount_(VPNManager::shared().userOffCount()), user_(lastSignedInUser())
{
}

bool DisplacedTunnel::isStillWished() const
{
    return VPNManager::shared().userOffCount() == userOffCount_;
}

Task<> DisplacedTunnel::bringBack() const
{
    auto &manager = VPNManager::shared();
    const bool isBack = manager.status.get() == VPNStatus::connected && !manager.isOnServiceChannel();
    // A change of the account has ended what the try raised, and the next one's tunnel is none of ours.
    if (isBack || !isStillWished() || (user_ && lastSignedInUser() != user_))
        co_return;
    // The lowering is a disconnect. Whoever has connected or switched off since sees to what follows.
    const int lowered = manager.flow().connectGeneration() + 1;
    co_await RestrictedAreaBootstrap::lowerTunnel();
    if (!wasThere_ || !manager.flow().isUndisturbedSince(lowered) || lastSignedInUser() != user_)
        co_return;
    // The recovery raises no channel again, and asks the person's own node how it is.
    co_await manager.channel().closeServiceChannel("raised_in_vain");
    manager.entries().node.noteApplied(appGroupZuriruConfig());
    manager.entries().pointAtChosenLocation();
    manager.profile().onDemand.restoreDesiredStateAfterFailedSwitch();
    manager.recovery().drops.bringBack("The service channel was in vain — raising the person's own tunnel again");
}

void DisplacedTunnel::watchChannel() const
{
    if (wasThere_)
        start(followChannel(*this));
}

Task<> DisplacedTunnel::followChannel(DisplacedTunnel own)
{
    const auto &manager = VPNManager::shared();
    const int generation = manager.flow().connectGeneration();
    co_await until(manager.status, &VPNStatus::isDown);
    // Whoever has left the channel sees to what follows.
    if (manager.flow().isUndisturbedSince(generation))
        co_await own.bringBack();
}
