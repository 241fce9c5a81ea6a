/*
 * Passes the coordinator's pending screen on to the markup, and carries out the buttons of that
 * screen. The state flows one way: a button dismisses the screen at the coordinator, whose change
 * comes back through the observer set up in start() and updates presentation_.
 */
#include "TAVIONE/messages/MacBottomSheetHost.h"

#include "Platform/world/World.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVIONE/messages/LifecycleCoordinator.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/MacWindowManager.h"

MacBottomSheetHost &MacBottomSheetHost::shared()
{
    return World::shared<MacBottomSheetHost>();
}

void MacBottomSheetHost::start()
{
    pending_ = LifecycleCoordinator::shared().pending.observe([this](const auto &pending) { present(pending); });
}

void MacBottomSheetHost::performLifecycleAction(const LifecycleButtonAction &action)
{
    static constexpr struct {
        const char *label, *reason;
    } words[]{{"close", "cta"},
              {"enter_app", "cta"},
              {"open_settings", "settings"},
              {"deeplink", "deeplink"},
              {"unknown:", "cta_unknown"}};
    // The table is indexed by the kind, so its rows must stay in the order of that enum.
    const auto [label, reason] = words[action.kind];
    auto &coordinator = LifecycleCoordinator::shared();
    // Must precede dismiss(), which clears the pending screen and with it the id reported here.
    if (const auto &pending = coordinator.pending.get()) {
        // For an unknown action, the first 24 characters of its target follow the label
        // "unknown:".
        const auto unknown = action.kind == LifecycleButtonAction::Unknown ? action.target.left(24) : QString();
        ClientEventQueue::shared().track({.event = "lifecycle_cta", .state = label + unknown, .detail = pending->id});
    }
    coordinator.dismiss(true, reason);
    if (action.kind == LifecycleButtonAction::Deeplink)
        post(LinkArrived{action.target});
    else if (action.kind == LifecycleButtonAction::OpenSettings)
        MacWindowManager::shared().showSettingsWindow();
}

void MacBottomSheetHost::present(std::optional<LifecyclePresentation> presentation)
{
    presentation_ = std::move(presentation);
    Q_EMIT changed();
}
