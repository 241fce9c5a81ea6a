/*
 * Lists the blocked sites of the day or the week and asks for an exception when the person allows
 * one. makeRows() goes through the stored sites with a short-lived Wording, which turns each into
 * a row and a section heading. One hint is held at a time: allow() and pressLock() change it
 * through setHint(), which then calls update().
 */
#include "TAVIONE/protection/ProtectionSitesModel.h"

#include "Platform/texts/Texts.h"
#include "Platform/texts/Wording.h"
#include "TAVICore/protection/DayKey.h"
#include "TAVIONE/protection/ProtectionKindStyle.h"

namespace {

/// Words the rows of one moment. Thousands of sites have few codes, counts and days: each is worded once.
class Wording {
public:
    // Keeps a reference to the model and fixes the time and the day when it is made, so it must
    // serve one pass over the sites and not be kept.
    Wording(const DNSProtectionModel &protection, bool week) : protection_(protection), week_(week) {}

    // A site with no entry for today gives 0, by which makeRows() leaves it out of the day's list.
    qint64 countOf(const DNSBlockedSite &site) const { return week_ ? site.total() : site.days.value(today_); }

    ProtectionSiteRow rowOf(const DNSBlockedSite &site)
    {
        // This is a copy of the cached row, so what is added below for one site does not reach
        // other sites with the same code.
        auto row = once(byCode_, site.code, [&] { return rowOfCode(site.code); });
        row.id = site.id();
        row.domain = site.domain;
        row.isAllowed = !row.isLocked && protection_.hasException(site.domain);
        const auto count = countOf(site);
        // Adds the count to the kind and country. For an allowed site the whole text is replaced
        // below.
        row.detail += " · " + once(byCount_, count, [&] { return localizedCount("protection_sites_times", count); });
        if (row.isAllowed)
            row.detail = localized("protection_allowed");
        return row;
    }

    QString sectionOf(const DNSBlockedSite &site)
    {
        // A site last blocked 3599 seconds ago falls into the last hour, one from 3600 seconds ago
        // into the earlier part.
        if (!week_)
            return now_ - site.lastAt < 3600 ? lastHour_ : earlier_;
        // No time zone changes its day within a quarter of an hour.
        return once(byTime_, qint64(std::clamp(site.lastAt, 0.0, 1e12) / 900), [&] {
            // Runs for the first site of each 900-second slot: 1800 and 2699 both give slot 2 and
            // share a heading, 2700 opens slot 3. The clamp keeps negative or huge times from
            // overflowing the integer.
            const auto day = dayKey(site.lastAt);
            return day == today_ ? localized("protection_seg_today")
                                 : once(byDay_, day, [&] { return dateTextFromTemplate(site.lastAt, "EEEEdMMM"); });
        });
    }

private:
    // Calls make only when the key is missing. The value is returned as a copy, because a
    // reference into the hash could be lost when a later insert makes it grow.
    template <class Key, class Value> static Value once(QHash<Key, Value> &known, const Key &key, auto make)
    {
        const auto found = known.constFind(key);
        return found != known.cend() ? *found : *known.insert(key, make());
    }

    ProtectionSiteRow rowOfCode(const QString &code) const
    {
        // A code that the table can't resolve is shown as ads.
        const auto meaning = codes_.resolve(code).value_or(DNSProtectionCodeTable::Meaning{DNSProtectionCategory::ads});
        const ProtectionKindStyle style(meaning.category);
        ProtectionSiteRow row{.color = style.color,
                              .symbol = style.icon,
                              .detail = localized(style.title),
                              .isLocked = !allowsExceptions(meaning.category)};
        // The list is held in a local because the iterator found in it is still used below.
        const auto countries = protection_.countryList();
        const auto country = std::ranges::find(countries, meaning.country, &DNSProtectionCountry::code);
        if (!row.isLocked && country != countries.end())
            row.detail += " · " + country->name;
        return row;
    }

    const DNSProtectionModel &protection_;
    const bool week_;
    const DNSProtectionCodeTable codes_ = protection_.codeTable();
    // Members are initialised in the order of their declaration, and today_ is made from now_, so
    // now_ must stay above it.
    const double now_ = Clock::shared().now();
    const QString today_ = dayKey(now_);
    const QString lastHour_ = localized("protection_sites_hour");
    const QString earlier_ = localized("protection_sites_earlier");
    QHash<QString, ProtectionSiteRow> byCode_;
    QHash<qint64, QString> byCount_;
    QHash<qint64, QString> byTime_;
    QHash<QString, QString> byDay_;
};

} // namespace

void ProtectionSitesModel::setWeek(bool week)
{
    week_ = week;
    update();
}

void ProtectionSitesModel::allow(const QString &id, const QString &domain)
{
    setHint({}, {});
    // Only a result other than ok leaves a hint, under the id of the row that was pressed, even if
    // the list has been rebuilt in the meantime.
    tasks_.start([this, id, allowing = protection.allowSite(domain)]() -> Task<> {
        if (const auto result = co_await allowing; result != DNSProtectionModel::ExceptionResult::ok)
            setHint(id, DNSProtectionModel::explain(result));
    });
}

void ProtectionSitesModel::pressLock(const QString &id)
{
    // A second press on the same lock clears the hinted id, which takes the text away again.
    setHint(id == hintedId_ ? QString() : id, localized("protection_sites_no_exception"));
}

void ProtectionSitesModel::setHint(const QString &id, const QString &text)
{
    hintedId_ = id;
    hint_ = text;
    update();
}

void ProtectionSitesModel::makeRows()
{
    Wording wording(protection, week_);
    QList<RowList::Row> rows;
    for (const auto &site : protection.blockedSites()) {
        // Only the day's list drops sites without a count; the week takes all that are stored.
        if (!week_ && wording.countOf(site) < 1)
            continue;
        auto row = wording.rowOf(site);
        // An exception wins over a hint, so a site that has been allowed since then no longer
        // explains why it is blocked.
        row.isHinted = !row.isAllowed && row.id == hintedId_;
        if (row.isHinted)
            row.detail = hint_;
        rows.append({row.id, QVariant::fromValue(row), wording.sectionOf(site)});
    }
    sites_.set(rows);
}
