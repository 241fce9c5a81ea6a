/*
 * Keeps the counts of each day in the defaults of the app group under two keys: one by category,
 * one by filter code for the countries of ads and trackers. The tunnel adds to today through add()
 * and addCodes(), which also drop days that are too old. For the upload, pendingUpload() compares
 * the days with the numbers that markUploaded() stored, so a day comes up again once it has grown.
 * clear() removes all of this and raises a number by which the tunnel notices it.
 */
#include "TAVICore/protection/DNSProtectionDayStore.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/time/Clock.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/protection/AddCount.h"
#include "TAVICore/protection/DayKey.h"

namespace {

using Days = QMap<QString, DNSProtectionCounts>;

constexpr auto daysKey = "dnsProtectionDays.v1";
constexpr auto codesKey = "dnsProtectionDayCodes.v1";
constexpr auto uploadedKey = "dnsProtectionLastUploaded.v1";
constexpr auto uploadAtKey = "dnsProtectionLastUploadAt.v1";
constexpr auto clearingsKey = "dnsProtectionClearings.v1";

QString today()
{
    return dayKey(Clock::shared().now());
}

template <class T> QMap<QString, T> pruned(QMap<QString, T> days)
{
    const auto oldest = dayKey(Clock::shared().now(), DNSProtectionDayStore::keepDays - 1);
    // The map is sorted by day key, so the old days are at the front and the loop can stop at the
    // first one to keep. Today and the seven days before it remain.
    while (!days.isEmpty() && days.firstKey() < oldest)
        days.erase(days.begin());
    return days;
}

Days daysIn(const std::optional<QByteArray> &stored)
{
    // What can't be decoded counts as no days, and the next add() replaces it.
    return tryDecode<Days>(stored.value_or("")).value_or(Days());
}

std::optional<DNSProtectionCountryCounts> byCountry(const QVariantMap &codes, const QMap<QString, QString> &countries)
{
    DNSProtectionCountryCounts counts;
    for (const auto &[code, count] : codes.asKeyValueRange()) {
        // "7.1" is looked up as "7". Numbers without a country share "other", and numbers with the
        // same country add up.
        const auto country = countries.value(code.section('.', 0, 0), DNSProtectionCode::otherCountry);
        // Whatever doesn't end in ".1" is taken for trackers, which holds because addCodes() lets
        // through only categories 1 and 2.
        addCount((code.endsWith(".1") ? counts.ads : counts.trackers)[country], count.toLongLong());
    }
    // Without a table of countries there is no breakdown at all, rather than one with everything
    // under "other".
    return countries.isEmpty() || counts.isEmpty() ? std::nullopt : std::optional(counts);
}

/// Older versions stored fewer numbers.
DNSProtectionCounts countsOf(const QVariantList &numbers)
{
    DNSProtectionCounts counts;
    // Positions follow the enum, and missing ones give 0: the list 5, 2 means 5 ads, 2 trackers
    // and nothing else. A list of fewer than two numbers gives only zeros.
    for (qsizetype index = 0; numbers.size() >= 2 && index < std::ssize(counts.values); ++index)
        counts.values[index] = numbers.value(index).toLongLong();
    return counts;
}

} // namespace

void DNSProtectionDayStore::add(const DNSProtectionCounts &counts)
{
    // Nothing to add means no write.
    if (std::ranges::max(counts.values) <= 0)
        return;
    AppGroup::defaults().update<QByteArray>(daysKey, [&](const std::optional<QByteArray> &stored) {
        auto days = daysIn(stored);
        auto &day = days[today()];
        for (const auto category : dnsProtectionCategories)
            addCount(day[category], counts[category]);
        return encode(pruned(days));
    });
}

void DNSProtectionDayStore::addCodes(const QMap<QString, qint64> &codes)
{
    static const QRegularExpression form(R"(\A[0-9]{1,3}\.[12]\z)");
    auto kept = codes;
    // Country numbers of one to three digits pass, with the category 1 or 2 behind the dot: "7.1"
    // stays and "7.4" goes, since its category isn't split by country.
    kept.removeIf([](QMap<QString, qint64>::iterator code) { return *code < 1 || !code.key().contains(form); });
    if (kept.isEmpty())
        return;
    AppGroup::defaults().update<QVariantMap>(codesKey, [&](const std::optional<QVariantMap> &stored) {
        auto days = stored.value_or(QVariantMap());
        auto day = days.value(today()).toMap();
        for (auto [code, count] : kept.asKeyValueRange()) {
            // The stored count is added to the new one, which then takes its place: 5 stored and 3
            // new give 8.
            addCount(count, day.value(code).toLongLong());
            day.insert(code, count);
        }
        days.insert(today(), day);
        return pruned(days);
    });
}

QList<DNSProtectionDay> DNSProtectionDayStore::lastDays(int count)
{
    const auto stored = daysIn(AppGroup::defaults().get<QByteArray>(daysKey));
    const double now = Clock::shared().now();
    QList<DNSProtectionDay> days;
    for (int back = count - 1; back >= 0; --back) {
        const auto date = dayKey(now, back);
        // A day without an entry is listed with zeros, so the result has exactly as many days as
        // were asked for, without gaps.
        days.append({date, stored.value(date)});
    }
    return days;
}

QList<DNSProtectionCountryDay> DNSProtectionDayStore::lastDaysByCountry(const QMap<QString, QString> &countryByNumber)
{
    const auto codes = AppGroup::defaults().get(codesKey, QVariantMap());
    QList<DNSProtectionCountryDay> days;
    for (const auto &day : lastDays(7)) {
        const auto counts = byCountry(codes[day.date].toMap(), countryByNumber);
        days.append({day.date, counts.value_or(DNSProtectionCountryCounts())});
    }
    return days;
}

QList<DNSProtectionDay> DNSProtectionDayStore::pendingUpload(const QMap<QString, QString> &countryByNumber)
{
    const auto uploaded = AppGroup::defaults().get(uploadedKey, QVariantMap());
    const auto codes = AppGroup::defaults().get(codesKey, QVariantMap());
    auto days = lastDays(keepDays);
    days.removeIf([&](const DNSProtectionDay &day) {
        // Only the counts by category are compared. If 5 ads were uploaded and there are 7 now,
        // the day is pending again with its full 7, not with the 2 that were added.
        return day.counts == DNSProtectionCounts() || day.counts == countsOf(uploaded[day.date].toList());
    });
    for (auto &day : days)
        day.byCountry = byCountry(codes[day.date].toMap(), countryByNumber);
    return days;
}

void DNSProtectionDayStore::markUploaded(const QList<DNSProtectionDay> &days)
{
    AppGroup::defaults().update<QVariantMap>(uploadedKey, [&](const std::optional<QVariantMap> &stored) {
        auto uploaded = stored.value_or(QVariantMap());
        // The numbers marked are those of the days passed in, not the current ones, so what is
        // counted during an upload makes the day pending again. They are stored in the order in
        // which countsOf() reads them.
        for (const auto &day : days)
            uploaded.insert(day.date, QVariantList(day.counts.values.begin(), day.counts.values.end()));
        return pruned(uploaded);
    });
    AppGroup::defaults().set(uploadAtKey, Clock::shared().now());
}

std::optional<double> DNSProtectionDayStore::lastUploadAt()
{
    const auto at = AppGroup::defaults().get<double>(uploadAtKey);
    // A missing time compares as less than 0, so it gives nothing, just like a stored 0.
    return at > 0 ? at : std::nullopt;
}

void DNSProtectionDayStore::clear()
{
    // The number of clearings isn't removed with the rest. The tunnel compares it with the one it
    // knows, and a number that started over could equal that one.
    AppGroup::defaults().removeAll({daysKey, codesKey, uploadedKey, uploadAtKey});
    AppGroup::defaults().set(clearingsKey, clearings() + 1);
}

qint64 DNSProtectionDayStore::clearings()
{
    return AppGroup::defaults().get<qint64>(clearingsKey, 0);
}
