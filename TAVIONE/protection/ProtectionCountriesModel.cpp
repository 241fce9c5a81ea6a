#include "TAVIONE/protection/ProtectionCountriesModel.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/protection/AddCount.h"
#include "TAVIONE/protection/ProtectionFormat.h"

namespace {

using enum DNSProtectionCategory;

struct Blocked {
    qint64 ads = 0;
    qint64 trackers = 0;
    qint64 total = 0;

    void add(const DNSProtectionCountryCounts &counts, const QString &country)
    {
        addCount(ads, counts.ads.value(country));
        addCount(trackers, counts.trackers.value(country));
        total = ads;
        addCount(total, trackers);
    }
};

Blocked blockedIn(const QString &country, const DNSProtectionByCountry &counts, bool week)
{
    Blocked blocked;
    if (!week) {
        blocked.add(counts.today, country);
        return blocked;
    }
    for (const auto &day : counts.days)
        blocked.add(day.counts, country);
    return blocked;
}

QString detailOf(bool blocksAds, bool blocksTrackers, qint64 today)
{
    if (blocksAds && blocksTrackers)
        return localizedCount("protection_country_today", today);
    if (blocksAds)
        return localized("protection_country_trk_off");
    return blocksTrackers ? localized("protection_country_ads_off") : localized("protection_country_both_off");
}

} // namespace

void ProtectionCountriesModel::setWeek(bool week)
{
    week_ = week;
    update();
}

void ProtectionCountriesModel::setAds(const QString &code, bool on)
{
    protection.setCountry(ads, code, on);
}

void ProtectionCountriesModel::setTrackers(const QString &code, bool on)
{
    protection.setCountry(trackers, code, on);
}

void ProtectionCountriesModel::makeRows()
{
    const auto counts = protection.byCountry();
    double scale = 1;
    for (const auto &country : protection.countryList())
        scale = std::max(scale, double(blockedIn(country.code, counts, week_).total));

    QList<RowList::Row> rows;
    for (const auto &[code, name] : protection.countryList()) {
        const auto blocked = blockedIn(code, counts, week_);
        ProtectionCountryRow row{.code = code,
                                 .badge = code == DNSProtectionCode::otherCountry ? "…" : code.toUpper(),
                                 .name = name,
                                 .blocksAds = protection.countryBlocks(ads, code),
                                 .blocksTrackers = protection.countryBlocks(trackers, code),
                                 .adsShare = double(blocked.ads) / scale,
                                 .trackersShare = double(blocked.trackers) / scale,
                                 .total = ProtectionFormat::count(blocked.total)};
        row.detail = detailOf(row.blocksAds, row.blocksTrackers, blockedIn(code, counts, false).total);
        rows.append({code, QVariant::fromValue(row)});
    }
    countries_.set(rows);
}
