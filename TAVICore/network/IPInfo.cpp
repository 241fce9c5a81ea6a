/*
 * Names the JSON fields of the address lookups, and words an address and its place for display.
 */
#include "TAVICore/network/IPInfo.h"

#include "Platform/json/Json.h"

JSON_FIELDS(IPInfoProxyResponse, success, ip, country, countryCode, city, isp, lat, lon)
JSON_FIELDS(IPInfoResponse, query, country, countryCode, city, lat, lon)

QString IPInfoResponse::ip() const
{
    // `\z` belongs to the first group only: the loopback and empty texts must match as a whole,
    // the private ranges as prefixes. "172.31." matches, "172.32." doesn't.
    static const QRegularExpression notPublic("^((127\\.0\\.0\\.1|::1|0\\.0\\.0\\.0)?\\z|10\\.|192\\.168\\.|"
                                              "172\\.(1[6-9]|2[0-9]|3[01])\\.)");
    const QString address = query.value_or("");
    return notPublic.match(address).hasMatch() ? "---" : address;
}

QString IPInfoResponse::location() const
{
    QStringList parts;
    for (const auto &part : {city, countryCode}) {
        if (part)
            parts << *part;
    }
    return parts.join(", ");
}
