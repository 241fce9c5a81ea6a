/*
 * Defines the JSON form of the DNS protection types and the small calculations on them. Counts and
 * changes loop over the categories and take their keys from textOf(), so the text of a category is
 * part of the format. The way a field is declared, whether plainly, as defaulted or as lenient,
 * sets how strictly it is read. The rest merges counts that come from different sources and
 * answers questions about a category through kind(), which brings the differently stored
 * categories into one shape.
 */
#include "TAVICore/protection/DNSProtectionState.h"

#include "Platform/json/Json.h"

JSON_FIELDS(DNSProtectionCountry, code, name)
JSON_FIELDS(DNSProtectionMode, enabled, chosen)
JSON_FIELDS(DNSProtectionStatsAck, accepted, skipped)
JSON_FIELDS(DNSProtectionExceptionBody, domain, ads, trackers, source, today)
JSON_FIELDS(DNSProtectionExceptionDeleteBody, domain, all, today)

/// The first three are older than the others, which not every service sends well.
static void takeCount(JsonFields &json, DNSProtectionCounts &counts, DNSProtectionCategory category)
{
    // The bytes need a variable of their own, since constData() points into them and is used
    // below.
    const auto key = textOf(category).toLatin1();
    if (category <= DNSProtectionCategory::adult)
        json.defaulted(key.constData(), counts[category]);
    else
        json.lenient(key.constData(), counts[category]);
}

void DNSProtectionCounts::fields(JsonFields &json)
{
    for (const auto category : dnsProtectionCategories)
        takeCount(json, *this, category);
}

void DNSProtectionCountryCounts::fields(JsonFields &json)
{
    json.lenient(NAMED(ads, trackers));
}

void DNSProtectionCountryRules::fields(JsonFields &json)
{
    json.lenient(NAMED(ads, trackers));
}

void DNSProtectionDay::fields(JsonFields &json)
{
    json(NAMED(date));
    for (const auto category : dnsProtectionCategories) {
        // All counts are read, but a newer category is written only if it has one: with 5 ads, 2
        // mining and nothing else, the keys are date, ads, trackers, adult and mining.
        if (json.isReading() || category <= DNSProtectionCategory::adult || counts[category] > 0)
            takeCount(json, counts, category);
    }
    if (json.isReading() || (byCountry && !byCountry->isEmpty()))
        json.lenient(NAMED(byCountry));
}

void DNSProtectionCountryDay::fields(JsonFields &json)
{
    json(NAMED(date));
    // Called directly on the same object, this puts the counts next to the date instead of nesting
    // them under a key.
    counts.fields(json);
}

void DNSProtectionByCountry::fields(JsonFields &json)
{
    json.lenient(NAMED(today, days, total));
}

void DNSProtectionException::fields(JsonFields &json)
{
    json(NAMED(domain));
    // The order matters: the domain has just been read and stands in as the display text, which
    // the next line may then replace.
    if (json.isReading())
        display = domain;
    json.lenient(NAMED(display, mixedScripts, ads, trackers, addedAt, source));
}

void DNSProtectionAdult::fields(JsonFields &json)
{
    json.defaulted(NAMED(enabled, chosen, active));
}

void DNSProtectionState::fields(JsonFields &json)
{
    json(NAMED(available, ads, trackers, mode, days, today, total));
    json.lenient(NAMED(adult, fraud, malware, mining, newDomains, countryList, countries, exceptions, exceptionsLimit,
                       codes, byCountry, settingsUpdatedAt));
}

void DNSProtectionChange::fields(JsonFields &json)
{
    json(NAMED(today, countries));
    // Each category is a key at the top level, beside today and countries.
    for (const auto category : dnsProtectionCategories)
        json(textOf(category).toLatin1().constData(), kinds[category]);
}

qint64 DNSProtectionCountryCounts::value(DNSProtectionCategory category, const QString &country) const
{
    // Only ads and trackers are counted by country, so the others give 0, as does a country
    // without an entry.
    if (!allowsExceptions(category))
        return 0;
    return (category == DNSProtectionCategory::ads ? ads : trackers).value(country);
}

bool DNSProtectionCountryCounts::isEmpty() const
{
    // Entries that are all zero count as empty too, not just missing ones.
    const auto isZero = [](qint64 count) { return count == 0; };
    return std::ranges::all_of(ads, isZero) && std::ranges::all_of(trackers, isZero);
}

void DNSProtectionCountryCounts::raiseTo(const DNSProtectionCountryCounts &other)
{
    const auto raise = [](QMap<QString, qint64> &counts, const QMap<QString, qint64> &others) {
        // Each country keeps the larger count, and none is removed: "de" 5 raised to "de" 3 and
        // "fr" 2 gives "de" 5 and "fr" 2. The counts aren't added, so raising to the same values
        // again changes nothing.
        for (const auto &[country, count] : others.asKeyValueRange())
            counts[country] = std::max(counts.value(country), count);
    };
    raise(ads, other.ads);
    raise(trackers, other.trackers);
}

bool DNSProtectionCountryRules::blocks(DNSProtectionCategory category, const QString &country) const
{
    // A country without a rule is blocked, so only an explicit false lets it through. Categories
    // that allow no exceptions are blocked whatever the country.
    return !allowsExceptions(category)
        || (category == DNSProtectionCategory::ads ? ads : trackers).value(country, true);
}

DNSProtectionDay DNSProtectionDay::maxed(const DNSProtectionDay &other) const
{
    // The date is this day's own and isn't compared with the other's, so the caller must pair the
    // days. The countries aren't carried over.
    DNSProtectionDay larger{.date = date, .counts = counts};
    for (const auto category : dnsProtectionCategories)
        larger.counts[category] = std::max(counts[category], other.counts[category]);
    return larger;
}

std::optional<DNSProtectionAdult> DNSProtectionState::kind(DNSProtectionCategory category) const
{
    switch (category) {
    case DNSProtectionCategory::ads:
        // Ads and trackers have no active flag of their own here and count as active, so for them
        // only the switch decides.
        return DNSProtectionAdult{ads.enabled, ads.chosen, true};
    case DNSProtectionCategory::trackers:
        return DNSProtectionAdult{trackers.enabled, trackers.chosen, true};
    case DNSProtectionCategory::adult:
        return adultState();
    case DNSProtectionCategory::fraud:
        return fraud;
    case DNSProtectionCategory::malware:
        return malware;
    case DNSProtectionCategory::mining:
        return mining;
    case DNSProtectionCategory::newDomains:
        return newDomains;
    }
    // Each category returns above. A new one needs its own case, since getting here is undefined
    // behaviour.
    Q_UNREACHABLE();
}

bool DNSProtectionState::isActive(DNSProtectionCategory category) const
{
    const auto entry = kind(category);
    // A category without an entry is inactive, and so is one that is switched on but not marked
    // active.
    return entry && entry->enabled && entry->active;
}
