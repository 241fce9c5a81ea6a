/*
 * Gives the settings page its summary lines by asking the shared protection and blocker models at
 * each read, so nothing is cached here. The blocker's change signal is passed on as this model's
 * own, which makes QML read the properties again.
 */
#include "TAVIONE/protection/ProtectionSettingsModel.h"

#include "Platform/texts/Texts.h"
#include "TAVIONE/protection/SafariBlockerModel.h"

ProtectionSettingsModel::ProtectionSettingsModel()
{
    connect(&SafariBlockerModel::shared(), &SafariBlockerModel::changed, this, &ProtectionPageModel::changed);
}

QString ProtectionSettingsModel::sites() const
{
    return localizedCount("protection_sites_sum", protection.blockedSitesToday());
}

QString ProtectionSettingsModel::exceptions() const
{
    return localizedCount("protection_exceptions_sum", protection.exceptions().size());
}

QString ProtectionSettingsModel::blocker() const
{
    return SafariBlockerModel::isOffered() ? SafariBlockerModel::shared().statusLine() : QString();
}

bool ProtectionSettingsModel::blockerIsOn() const
{
    // A partial state is not enough: with only the ads list blocking, the status is partialAds and
    // this is false.
    return SafariBlockerModel::shared().status() == SafariBlockerModel::Status::on;
}

bool ProtectionSettingsModel::blockerFailed() const
{
    return SafariBlockerModel::shared().failed();
}

void ProtectionSettingsModel::comeBack()
{
    // Asks the browser only for its switches; no rules are fetched and no lists are written.
    SafariBlockerModel::shared().refreshEnabledState();
}
