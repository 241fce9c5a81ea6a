#include "TAVICore/connection/Bypass.h"

#include "Platform/json/Json.h"

JSON_FIELDS(BypassZone, id, label, tlds)
JSON_FIELDS(BypassSite, id, name, domains, iconUrl, order)

void BypassSettings::fields(JsonFields &json)
{
    json(NAMED(enabled));
    json.defaulted(NAMED(zones, domains, sites));
    const bool hasDomainsOff = json.lenient(NAMED(domainsOff));
    if (json.isReading())
        hasDomainsOffField = hasDomainsOff;
}

void BypassSettingsSaveResult::fields(JsonFields &json)
{
    json.lenient(NAMED(data, rejected));
}

void BypassCatalog::fields(JsonFields &json)
{
    json(NAMED(zones));
    json.lenientEntries(NAMED(sites));
}

static QString inLanguage(const QMap<QString, QString> &texts, const QString &language, const QString &otherwise)
{
    return texts.value(language, texts.value("en", otherwise));
}

QString BypassZone::localizedLabel(const QString &language) const
{
    return inLanguage(label, language, id);
}

QString BypassSite::localizedName(const QString &language) const
{
    return inLanguage(name, language, id);
}
