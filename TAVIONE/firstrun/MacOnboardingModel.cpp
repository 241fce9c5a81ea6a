/*
 * Steps through the pages of the tour, and on finishing stores that it was seen, continues the
 * launch flow and closes the window.
 */
#include "TAVIONE/firstrun/MacOnboardingModel.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/Tray.h"
#include "TAVICore/events/Telemetry.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"

MacOnboardingModel::MacOnboardingModel()
{
    Telemetry::screen("onboarding");
}

bool MacOnboardingModel::hasTray()
{
    return Tray::shared().isThere;
}

void MacOnboardingModel::back()
{
    currentPage_ = std::max(0, currentPage_ - 1);
    Q_EMIT changed();
}

void MacOnboardingModel::forward()
{
    // With 7 pages the index runs from 0 to 6, so a step forward from 6 finishes instead.
    if (isAtEnd())
        return finish();
    ++currentPage_;
    Q_EMIT changed();
}

void MacOnboardingModel::finish()
{
    Defaults::standard().set("hasSeenOnboarding", true);
    FirstRunCoordinator::shared().continueLaunchFlow();
    FirstRunCoordinator::shared().closeFinished(MacWindowManager::Onboarding);
}
