/*
 * Works out which names and wildcards go past the tunnel, from the settings and the catalogue
 * alone. directAccessDomains() gathers zones, then sites, then the person's own domains, adds each
 * in both spellings, and drops blanks and repeats at the end. Zone ids are compared through
 * isSameZone() throughout.
 */
#include "TAVIONE/bypass/DirectAccess.h"

#include "Platform/texts/PlainAddress.h"
#include "TAVICore/tunnel/EncodedName.h"

static QString withoutDot(const QString &name)
{
    return name.startsWith('.') ? name.sliced(1) : name;
}

/// What can be told from a zone's id, for want of the catalogue.
static QStringList fallbackZoneTLDs(const QString &id)
{
    static const QRegularExpression letters("\\A[a-z]+\\z");
    const auto name = withoutDot(id).toLower();
    // Must come before the check for letters, which "rf" would pass and be listed as it stands.
    if (isSameZone(name, "rf"))
        return {"рф"};
    // ".com" gives "com", while "co.uk" gives nothing because of its inner dot.
    return letters.match(name).hasMatch() ? QStringList{name} : QStringList();
}

bool isSameZone(const QString &one, const QString &other)
{
    static const QStringList cyrillic = {"rf", "рф"};
    return one == other || (cyrillic.contains(one) && cyrillic.contains(other));
}

bool hasZone(const BypassSettings &settings, const QString &id)
{
    return std::ranges::any_of(settings.zones, [&](const QString &chosen) { return isSameZone(chosen, id); });
}

static QStringList chosenTLDs(const BypassSettings &settings, QList<BypassZone> zones)
{
    QStringList tlds;
    // `zones` is a copy, so the catalogue keeps its full list.
    zones.removeIf([&](const BypassZone &zone) { return !hasZone(settings, zone.id); });
    for (const auto &zone : zones)
        tlds << zone.tlds;
    // All or nothing: one chosen zone found in the catalogue is enough for the ids not to be used.
    if (zones.isEmpty()) {
        for (const auto &id : settings.zones)
            tlds << fallbackZoneTLDs(id);
    }
    return tlds;
}

/// A name in other letters than ASCII is listed in both ways.
static QStringList spellings(const QString &entry)
{
    // The wildcard is set aside first, so that only the name itself is encoded.
    const QString wildcard = entry.startsWith("*.") ? "*." : "";
    return {entry, wildcard + encodedName(entry.sliced(wildcard.size()))};
}

QStringList directAccessDomains(const BypassSettings &settings, const BypassCatalog &catalogue)
{
    if (!settings.enabled)
        return {};
    QStringList list;
    const auto add = [&](const QString &entry) { list << spellings(entry); };
    for (const auto &tld : chosenTLDs(settings, catalogue.zones))
        add("*." + withoutDot(tld));
    for (const auto &site : catalogue.sites) {
        if (!settings.sites.contains(site.id))
            continue;
        for (const auto &domain : site.domains) {
            const auto name = domain.trimmed().toLower();
            add(name);
            // The wildcard does not stand for the bare name, so a site needs both: "example.com"
            // and "*.example.com".
            add("*." + name);
        }
    }
    for (const auto &domain : settings.domains)
        add(plainAddress(domain).trimmed());
    // A blank catalogue domain has left "" and "*." behind.
    list.removeIf([](const QString &entry) { return entry.isEmpty() || entry == "*."; });
    // A name that encoding leaves unchanged comes out of spellings() twice.
    list.removeDuplicates();
    return list;
}
