/*
 * Sorts locations into the picker's sections by continent. Each location gives a code, its own or
 * one found by its continent's name, and the locations with the same code make a section. The
 * section's title and rank come from what its locations carry, with the table of continents as the
 * fallback.
 */
#include "TAVIONE/connection/location/ContinentGroup.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/language/LocalizationManager.h"

namespace {

struct Continent {
    QString code;
    const char *titleKey;
    QStringList names;
};

/// The continents, in the order in which they stand when the service gives none.
const QList<Continent> continents = {
    {"EU", textKey("vpn_continent_EU"), {"europe"}},
    {"NA", textKey("vpn_continent_NA"), {"north america", "northamerica"}},
    {"AS", textKey("vpn_continent_AS"), {"asia"}},
    {"ME", textKey("vpn_continent_ME"), {"middle east", "middleeast"}},
    {"SA", textKey("vpn_continent_SA"), {"south america", "southamerica"}},
    {"AF", textKey("vpn_continent_AF"), {"africa"}},
    {"OC", textKey("vpn_continent_OC"), {"oceania", "australia"}},
};
const QString unknownContinent = "XX";

QString continentCode(const VPNLocation &location)
{
    if (const auto code = location.continentCode.value_or(""); !code.isEmpty())
        return code;
    // The table's names are in lower case, so " Europe " becomes "europe" and gives "EU". An empty
    // or unlisted name gives "XX".
    const auto name = location.continent.value_or("").toLower().trimmed();
    const auto found = std::ranges::find_if(continents, [&](const auto &known) { return known.names.contains(name); });
    return found == continents.end() ? unknownContinent : found->code;
}

// Takes the smallest order that a location of the section carries. Without one, the place in the
// table counts from 1: "EU" gives 1, "OC" gives 7, and a code that isn't listed gives 99, behind
// them.
qint64 orderOf(const ContinentGroup &section)
{
    std::optional<qint64> order;
    for (const auto &location : section.locations) {
        if (location.continentOrder && (!order || location.continentOrder < order))
            order = location.continentOrder;
    }
    const auto known = std::ranges::find(continents, section.id, &Continent::code);
    return order.value_or(known == continents.end() ? 99 : known - continents.begin() + 1);
}

// A name from the service is taken at once if its language is the application's. Otherwise the
// table's translation goes first, and a name in another language is used just for a code that the
// table doesn't have.
QString titleOf(const ContinentGroup &section)
{
    QString name;
    std::optional<QString> language;
    for (const auto &location : section.locations) {
        if (name.isEmpty())
            name = location.continentName.value_or("");
        if (!language)
            language = location.continentNameLang;
    }
    const auto ours = languagePrefix(LocalizationManager::shared().currentLanguageCode());
    if (!name.isEmpty() && language && languagePrefix(*language) == ours)
        return name;
    if (const auto known = std::ranges::find(continents, section.id, &Continent::code); known != continents.end())
        return localized(known->titleKey);
    return name.isEmpty() || section.id == unknownContinent ? localized("vpn_continent_XX") : name;
}

} // namespace

QList<ContinentGroup> ContinentGroup::of(const QList<VPNLocation> &locations)
{
    QMap<QString, QList<VPNLocation>> byCode;
    for (const auto &location : locations)
        byCode[continentCode(location)] << location;

    QList<ContinentGroup> sections;
    for (const auto &[code, members] : byCode.asKeyValueRange()) {
        ContinentGroup section{.id = code, .locations = members};
        section.title = titleOf(section);
        // Locations without a measured latency count as 999 ms. Equal ones keep the order of the
        // list, since the sort is stable.
        std::ranges::stable_sort(section.locations, {}, [](const auto &each) { return each.latencyMs.value_or(999); });
        sections << section;
    }
    // Sections of the same rank, such as several at 99, are ordered by title.
    std::ranges::stable_sort(sections, {}, [](const auto &each) { return std::pair(orderOf(each), each.title); });
    return sections;
}

QString languagePrefix(const QString &code)
{
    return code.toLower().split('-', Qt::SkipEmptyParts).value(0);
}
