/*
 * Presents the shared FirstSetup to its window: each getter reads the published progress afresh
 * and turns its text keys into localized texts, so the model holds no copy that could grow stale.
 */
#include "TAVIONE/firstrun/MacInitSetupModel.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/events/Telemetry.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/firstrun/FirstSetup.h"

MacInitSetupModel::MacInitSetupModel()
{
    Telemetry::screen("init_setup");
    // If a run is already under way, this does nothing, and the window shows that one.
    FirstSetup::shared().run();
    progress_ = FirstSetup::shared().progress.observe([this](const auto &) { Q_EMIT changed(); });
}

MacInitSetupModel::Phase MacInitSetupModel::phase() const
{
    return Phase(FirstSetup::shared().progress->phase);
}

QString MacInitSetupModel::statusText() const
{
    const auto &key = FirstSetup::shared().progress->status;
    return key.isEmpty() ? key : localized(key);
}

QStringList MacInitSetupModel::steps() const
{
    QStringList texts;
    for (const auto &key : FirstSetup::shared().progress->steps)
        texts << localized(key);
    return texts;
}

void MacInitSetupModel::retry()
{
    FirstSetup::shared().run();
}

void MacInitSetupModel::skip()
{
    FirstRunCoordinator::shared().finish();
}

void MacInitSetupModel::cancel()
{
    // Closing the window is what cancels: FirstSetup listens for it.
    MacWindowManager::shared().close(MacWindowManager::InitSetup);
}
