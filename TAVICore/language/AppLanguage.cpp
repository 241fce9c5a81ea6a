/*
 * Keeps the interface's languages in one fixed table and looks them up by code.
 */
#include "TAVICore/language/AppLanguage.h"

const QList<AppLanguage> &AppLanguage::all()
{
    // Built on the first call and never changed, so pointers from find() stay valid and belong to
    // the table, not the caller. Add new entries in the order of their English names.
    static const QList<AppLanguage> languages = {
        {"ar", "Arabic", "العربية", "SA"},        {"hy", "Armenian", "Հայերեն", "AM"},
        {"bn", "Bengali", "বাংলা", "BD"},         {"zh", "Chinese", "中文", "CN"},
        {"en", "English", "English", "GB"},       {"fr", "French", "Français", "FR"},
        {"de", "German", "Deutsch", "DE"},        {"it", "Italian", "Italiano", "IT"},
        {"fa", "Persian", "فارسی", "IR"},         {"pt", "Portuguese", "Português", "PT"},
        {"ru", "Russian", "Русский", "RU"},       {"es", "Spanish", "Español", "ES"},
        {"vi", "Vietnamese", "Tiếng Việt", "VN"},
    };
    return languages;
}

const AppLanguage *AppLanguage::find(const QString &code)
{
    const auto found = std::ranges::find(all(), code, &AppLanguage::code);
    return found == all().end() ? nullptr : &*found;
}
