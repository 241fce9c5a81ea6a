#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Published.h"
#include "TAVIUIKit/messages/SystemMessage.h"

/// Looks for a newer version when the person asks, in the About tab or at the update prompt. It downloads and installs
/// nothing.
class Updater {
public:
    static Updater &shared();

    /// False while a check runs.
    const Published<bool> &canCheckForUpdates = canCheck_;
    /// Whether the card with a check's result is up. The update prompt, which would cover it, steps aside meanwhile.
    const Published<bool> &isTelling = isTelling_;

    /// Asks the service anew. Opens the brand's website if there is a newer version; otherwise a card says that there
    /// is none, or that the service couldn't be asked.
    void checkForUpdates();

private:
    Task<> check();
    void tell(SystemMessage::Kind kind, const QString &title, const QString &message);

    Published<bool> canCheck_{true};
    Published<bool> isTelling_;
    TaskOwner tasks_;
};
