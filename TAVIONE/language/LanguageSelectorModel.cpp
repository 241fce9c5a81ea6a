/*
 * Lists the languages for which there are texts and passes the choice to the LocalizationManager,
 * whose version counter in turn tells the markup to read the current code again.
 */
#include "TAVIONE/language/LanguageSelectorModel.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/language/AppLanguage.h"
#include "TAVICore/language/LocalizationManager.h"

LanguageSelectorModel::LanguageSelectorModel()
{
    language_ = LocalizationManager::shared().languageVersion.observe([this](int) { Q_EMIT changed(); });
}

QList<LanguageRow> LanguageSelectorModel::languages() const
{
    QList<LanguageRow> rows;
    for (const auto &[code, name, nativeName, country] : AppLanguage::all())
        if (Texts::shared().speaks(code))
            rows << LanguageRow{code, name, nativeName == name ? QString() : nativeName, country};
    return rows;
}

QString LanguageSelectorModel::current() const
{
    // Only the part before the first hyphen is kept: "pt-BR" gives "pt", and "de" stays "de".
    return LocalizationManager::shared().currentLanguageCode().section('-', 0, 0);
}

void LanguageSelectorModel::choose(const QString &code)
{
    LocalizationManager::shared().setLanguage(code);
}
