/*
 * Supplies the about page with its version text and passes its actions on to the updater and the
 * desktop. Values are asked for at each read; a change of the language or of the updater's
 * readiness emits the one signal that makes QML read them again.
 */
#include "TAVIONE/settings/AboutSettingsModel.h"

#include "Platform/desktop/Desktop.h"
#include "Platform/process/Program.h"
#include "Platform/texts/Texts.h"
#include "TAVIONE/language/LegalLinks.h"
#include "TAVIONE/updates/Updater.h"

static void openPage(const QUrl &url)
{
    // Full encoding turns spaces and non-Latin letters into percent codes, so the text passed on
    // is a plain URL.
    Desktop::shared().open(url.toString(QUrl::FullyEncoded));
}

AboutSettingsModel::AboutSettingsModel()
{
    // The version text is localized, so a new language changes it too. The observations are
    // members because their callbacks use this model.
    language_ = Texts::shared().language.observe([this](const QString &) { Q_EMIT changed(); });
    updater_ = Updater::shared().canCheckForUpdates.observe([this](bool) { Q_EMIT changed(); });
}

QString AboutSettingsModel::versionText()
{
    return localized("version_and_build", Program::shared().version, Program::shared().build);
}

bool AboutSettingsModel::canCheckForUpdates()
{
    return Updater::shared().canCheckForUpdates;
}

void AboutSettingsModel::checkForUpdates()
{
    Updater::shared().checkForUpdates();
}

void AboutSettingsModel::openPrivacyPolicy() const
{
    // The address is looked up at each press, so it follows the current language.
    openPage(localizedPrivacyPolicyURL());
}

void AboutSettingsModel::openTermsOfService() const
{
    openPage(localizedTermsOfServiceURL());
}

void AboutSettingsModel::openSupport() const
{
    openPage(localizedSupportURL());
}
