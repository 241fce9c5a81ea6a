/*
 * Only agree() reaches the coordinator; decline() merely sets a flag for the markup, and
 * reconsider() clears it, so the question can be answered again.
 */
#include "TAVIONE/firstrun/MacConsentModel.h"

#include "TAVICore/events/Telemetry.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"

MacConsentModel::MacConsentModel()
{
    Telemetry::screen("consent");
}

void MacConsentModel::agree()
{
    FirstRunCoordinator::shared().giveConsent();
}

void MacConsentModel::decline()
{
    showDeclined_ = true;
    Telemetry::screen("consent_required");
    Q_EMIT changed();
}

void MacConsentModel::reconsider()
{
    showDeclined_ = false;
    Q_EMIT changed();
}
