/*
 * Keeps the blocked sites in one JSON file of the app group, with counts by day, and a separate
 * mark in the defaults that says up to when they were cleared. Reading goes through readSites(),
 * which leaves out old days, cleared sites and duplicates. record() merges new hits into that
 * filtered list and replaces the file, so what was hidden is really gone after the next write.
 * clear() therefore only moves the mark, and wipe() removes the file as well.
 */
#include "TAVICore/protection/DNSBlockedSitesStore.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
#include "Platform/tasks/Background.h"
#include "Platform/time/Clock.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/protection/AddCount.h"
#include "TAVICore/protection/DayKey.h"

using Sites = QList<DNSBlockedSite>;

static constexpr auto clearedAtKey = "dnsBlockedSitesClearedAt.v1";

static std::optional<QString> path()
{
    return AppGroup::file("dnsBlockedSites.v1.json");
}

static void sortNewestFirst(Sites &sites)
{
    // The sites of one batch keep their order from one reading to the next.
    std::ranges::sort(sites, [](const DNSBlockedSite &a, const DNSBlockedSite &b) {
        // The time is compared the other way round, b before a, which puts the newest first;
        // domain and code ascend and settle ties.
        return std::tie(b.lastAt, a.domain, a.code) < std::tie(a.lastAt, b.domain, b.code);
    });
}

static Sites readSites(const std::optional<QString> &place, double now, double cleared)
{
    // Today and the six days before it are kept, but nothing before the day of the clearing. This
    // relies on day keys sorting as text in the order of their dates.
    const auto oldest = std::max(dayKey(now, DNSBlockedSitesStore::keepDays - 1), dayKey(cleared));
    Sites sites;
    QSet<QString> ids;
    for (auto &site : tryDecode<Sites>(place ? Files::read(*place).value_or("") : "").value_or(Sites())) {
        site.days.removeIf([&](QMap<QString, qint64>::iterator day) { return day.key() < oldest; });
        // Sites without days are dropped here, and record() relies on that: to it, empty days mean
        // a new entry. Of two entries with the same id, the first in the file wins.
        if (site.lastAt <= cleared || site.days.isEmpty() || ids.contains(site.id()))
            continue;
        ids << site.id();
        sites << site;
    }
    sortNewestFirst(sites);
    return sites;
}

JSON_FIELDS(DNSBlockedSite, domain, code, days, lastAt)

std::optional<qint64> DNSBlockedSite::count(const QString &day) const
{
    return days.contains(day) ? std::optional(days[day]) : std::nullopt;
}

qint64 DNSBlockedSite::total() const
{
    qint64 total = 0;
    for (const auto count : days)
        addCount(total, count);
    return total;
}

void DNSBlockedSitesStore::record(const QList<Hit> &hits)
{
    auto usable = hits;
    // 253 characters is the longest a domain name can be in DNS.
    usable.removeIf([](const Hit &hit) { return hit.domain.isEmpty() || hit.domain.size() > 253 || hit.count < 1; });
    const auto place = path();
    if (usable.isEmpty() || !place)
        return;

    const double now = Clock::shared().now();
    const auto today = dayKey(now);
    QHash<QString, DNSBlockedSite> index;
    // Starting from entries() rather than the raw file makes a cleared site begin again at zero.
    for (const auto &site : entries())
        index.insert(site.id(), site);
    for (const auto &hit : usable) {
        const DNSBlockedSite fresh{hit.domain.toLower(), hit.code};
        auto &site = index[fresh.id()];
        // The index has just created this entry if there was none, and then its domain and code
        // are still missing.
        if (site.days.isEmpty())
            site = fresh;
        addCount(site.days[today], hit.count);
        // The time never goes back, even if the clock was set back since the last hit.
        site.lastAt = std::max(site.lastAt, now);
    }
    auto sites = index.values();
    // Sorting has to come before the cut to maxEntries, so that the sites blocked longest ago are
    // the ones to go.
    sortNewestFirst(sites);
    // The new file holds nothing that was cleared. A mark of a clock that ran ahead would hide what it does hold.
    if (Files::replace(*place, encode(sites.mid(0, maxEntries))) && clearedAt() > Clock::shared().now())
        AppGroup::defaults().remove(clearedAtKey);
}

Sites DNSBlockedSitesStore::entries()
{
    return readSites(path(), Clock::shared().now(), clearedAt());
}

Task<Sites> DNSBlockedSitesStore::entriesInBackground()
{
    // The path, the time and the mark are taken at the call; only reading, decoding and sorting
    // are left to the background.
    return runInBackground(std::bind_front(readSites, path(), Clock::shared().now(), clearedAt()));
}

void DNSBlockedSitesStore::clear()
{
    // What was blocked while the clock ran ahead is later than now.
    const double now = Clock::shared().now();
    // Passing 0 as the mark includes sites that are already hidden. The first one is the newest,
    // and an empty list gives 0, so that now counts.
    AppGroup::defaults().set(clearedAtKey, std::max(now, readSites(path(), now, 0).value(0).lastAt));
}

double DNSBlockedSitesStore::clearedAt()
{
    return AppGroup::defaults().get(clearedAtKey, 0.0);
}

void DNSBlockedSitesStore::wipe()
{
    // This has to precede the removal, since it reads the newest time from the file.
    clear();
    if (const auto place = path())
        Files::remove(*place);
}
