/*
 * Settles which language the interface speaks and which one the API is asked for. A stored choice
 * wins; without one the system's preferences decide. The constructor repairs the stored choice
 * before it sets the language of Texts, and setLanguage() stores a new one, updates Texts and then
 * tells the listeners.
 */
#include "TAVICore/language/LocalizationManager.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/process/Program.h"
#include "Platform/texts/Texts.h"
#include "Platform/values/Messages.h"
#include "Platform/world/World.h"
#include "TAVICore/language/AppLanguage.h"

namespace {

constexpr auto selectedKey = "selectedLanguage";
constexpr auto explicitlyChosenKey = "languageExplicitlyChosen";
constexpr auto migratedKey = "languageSystemDefaultMigratedV1";

QString selectedLanguage()
{
    return Defaults::standard().get(selectedKey, QString());
}

/// The languages that the person wants of the system, as bare codes.
QStringList systemLanguages()
{
    QStringList codes;
    for (const auto &language : Program::shared().preferredLanguages)
        codes << language.toLower().section('-', 0, 0);
    return codes;
}

QString systemLanguage()
{
    // The person's order decides, and languages that the interface lacks are passed over: "nl-NL",
    // "fr-CA" gives "fr".
    for (const auto &code : systemLanguages())
        if (AppLanguage::find(code))
            return code;
    return "en";
}

QString withScript(const QString &code)
{
    // AppLanguage lists Chinese as plain "zh", and find() wants exact codes, so the script is
    // added only to codes that are handed out.
    return code == "zh" ? "zh-Hans" : code;
}

/// Older versions stored "en" for everybody who had never chosen.
void forgetUnchosenEnglish()
{
    auto &defaults = Defaults::standard();
    if (selectedLanguage().isEmpty() || defaults.has(explicitlyChosenKey) || defaults.has(migratedKey))
        return;
    if (selectedLanguage() == "en")
        defaults.set(selectedKey, systemLanguage());
    // Set whatever language was stored, so that a stored choice is looked at only once.
    defaults.set(migratedKey, true);
}

} // namespace

LocalizationManager::LocalizationManager()
{
    // Has to come first, because currentLanguageCode() reads the entry that this may rewrite.
    forgetUnchosenEnglish();
    Texts::shared().language = currentLanguageCode();
}

LocalizationManager &LocalizationManager::shared()
{
    return World::shared<LocalizationManager>();
}

QString LocalizationManager::currentLanguageCode() const
{
    const QString selected = selectedLanguage();
    return selected.isEmpty() ? systemLanguageCode() : withScript(selected);
}

QString LocalizationManager::systemLanguageCode()
{
    return withScript(systemLanguage());
}

QString LocalizationManager::apiLanguageCode() const
{
    const QString selected = selectedLanguage();
    // Unlike the interface, the API gets the person's first language even if AppLanguage lacks it:
    // "nl-NL", "fr-CA" gives "nl" here.
    return withScript(selected.isEmpty() ? systemLanguages().value(0, "en") : selected);
}

void LocalizationManager::setLanguage(const QString &code)
{
    const QString before = selectedLanguage();
    auto &defaults = Defaults::standard();
    defaults.set(selectedKey, code);
    // Keeps forgetUnchosenEnglish() from replacing an "en" that was really chosen.
    defaults.set(explicitlyChosenKey, true);
    // Done before the message is posted, so that listeners already find the new language in Texts.
    // Choosing the same code again raises languageVersion but posts nothing.
    Texts::shared().language = currentLanguageCode();
    languageVersion = languageVersion + 1;
    if (before != code)
        post(LanguageDidChange{});
}
