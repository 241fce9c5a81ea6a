#include "TAVIWidgetCore/lookup/GeoResult.h"

#include "Platform/json/Json.h"

void GeoResult::fields(JsonFields &json)
{
    json(NAMED(ipv4, ipv6, countryCode, countryName, city, region, isp, asn, vpnFlag, providerID));
    inWholeSeconds(json, NAMED(fetchedAt));
}

void inWholeSeconds(JsonFields &json, const char *key, QDateTime &date)
{
    if (json.isReading())
        return json(key, date);
    auto text = date.toUTC().toString(Qt::ISODate);
    json(key, text);
}

const QStringList &textsOf(GeoResult::VPNFlag)
{
    static const QStringList texts{"unknown", "likely", "confirmed"};
    return texts;
}

QString GeoResult::flagEmoji() const
{
    const auto code = countryCode.value_or("").toUpper();
    if (code.size() != 2 || !std::ranges::all_of(code, [](QChar letter) { return letter >= 'A' && letter <= 'Z'; }))
        return "🏳️";
    const auto indicator = [](QChar letter) { return char32_t(U'🇦' + (letter.unicode() - 'A')); };
    return QString::fromStdU32String({indicator(code[0]), indicator(code[1])});
}

QString GeoResult::locationLine() const
{
    QStringList parts{countryName.value_or(""), city.value_or("")};
    parts.removeAll("");
    return parts.join(" · ");
}
