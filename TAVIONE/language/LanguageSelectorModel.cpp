#include "TAVIONE/language/LanguageSelectorModel.h"

#include "TAVICore/language/AppLanguage.h"
#include "TAVICore/language/LocalizationManager.h"

LanguageSelectorModel::LanguageSelectorModel()
{
    language_ = LocalizationManager::shared().languageVersion.observe([this](int) { Q_EMIT changed(); });
}

QVariantList LanguageSelectorModel::languages() const
{
    QVariantList languages;
    for (const auto &language : AppLanguage::all()) {
        const bool same = language.nativeName == language.displayName;
        languages << QVariantMap{{"code", language.code},
                                 {"name", language.displayName},
                                 {"nativeName", same ? QString() : language.nativeName},
                                 {"country", language.country}};
    }
    return languages;
}

QString LanguageSelectorModel::current() const
{
    return LocalizationManager::shared().currentLanguageCode().section('-', 0, 0);
}

void LanguageSelectorModel::choose(const QString &code)
{
    LocalizationManager::shared().setLanguage(code);
}
