/*
 * Translates between categories, their texts and the numbers in filter codes, and resolves whole
 * codes to a category and a country. The table is built once from the service's rows; resolve()
 * looks there first and then falls back on the category number within the code itself.
 */
#include "TAVICore/protection/DNSProtectionCategory.h"

#include "Platform/json/Json.h"

const QStringList &textsOf(DNSProtectionCategory)
{
    static const QStringList texts{"ads", "trackers", "adult", "fraud", "malware", "mining", "newDomains"};
    return texts;
}

std::optional<DNSProtectionCategory> categoryOfDnsCode(int code)
{
    // The codes start at 1 and the enum at 0, so 1 is ads and 7 is newDomains; 0, which a failed
    // toInt() gives, is none.
    const bool isKnown = code >= 1 && code <= int(dnsProtectionCategories.size());
    return isKnown ? std::optional(DNSProtectionCategory(code - 1)) : std::nullopt;
}

void DNSProtectionCode::fields(JsonFields &json)
{
    json(NAMED(ip, category));
    json.lenient(NAMED(country));
}

DNSProtectionCodeTable::DNSProtectionCodeTable(const QList<DNSProtectionCode> &codes)
{
    for (const auto &code : codes) {
        // Rows whose category has no text in textsOf() are left out. If an ip occurs twice, the
        // later row counts.
        if (const auto category = fromText<DNSProtectionCategory>(code.category))
            map_.insert(code.ip, {*category, code.country});
    }
}

std::optional<DNSProtectionCodeTable::Meaning> DNSProtectionCodeTable::resolve(const QString &code) const
{
    const bool isShort = code.split('.', Qt::SkipEmptyParts).size() == 2;
    const QString key = isShort ? "0.0." + code : code;
    if (const auto known = map_.find(key); known != map_.end())
        return *known;
    // A country that the table doesn't know yet.
    static const QRegularExpression form("^0+\\.0+\\.\\d+\\.(\\d+)\\z");
    const auto category = categoryOfDnsCode(form.match(key).captured(1).toInt());
    return category ? std::optional(Meaning{*category, DNSProtectionCode::otherCountry}) : std::nullopt;
}

QMap<QString, QString> DNSProtectionCodeTable::countryByNumber(const QList<DNSProtectionCode> &codes)
{
    QMap<QString, QString> countries;
    for (const auto &code : codes) {
        if (const auto parts = code.ip.split('.', Qt::SkipEmptyParts); parts.size() == 4)
            countries.insert(parts[2], code.country);
    }
    return countries;
}
