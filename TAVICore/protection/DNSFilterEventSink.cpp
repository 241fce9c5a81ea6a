/*
 * Collects the filter events of the engine in memory and passes them on in batches: counts and
 * codes to DNSProtectionDayStore, sites to DNSBlockedSitesStore. handle() sorts the events by
 * type, and the first one that leaves something to write starts a timer that ends in flushNow().
 * Both stores can be cleared in the meantime, so pending data is checked against their clearings
 * before more is added and again before it is written. Whether the filter is active skips the
 * batch and goes straight to the defaults.
 */
#include "TAVICore/protection/DNSFilterEventSink.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/values/EnumTexts.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/protection/AddCount.h"
#include "TAVICore/protection/DNSProtectionDayStore.h"

namespace {

constexpr auto activeKey = "dnsFilterActive.v1";
constexpr int maxPendingSites = 500;

qint64 countOf(const QJsonValue &number)
{
    // What isn't a number gives 0, as does a negative one. The upper bound of 2^62 keeps the
    // conversion within qint64: 1e30 becomes 2^62 instead of overflowing.
    return qint64(std::clamp(number.toDouble(), 0.0, 0x1p62));
}

/// A filter code is the number of a country, a dot, and that of a category.
std::optional<DNSProtectionCategory> categoryOf(const QString &code)
{
    static const QRegularExpression form(R"(\A[0-9]+\.([0-9]+)\z)");
    // Without a match the capture is empty and toInt() gives 0, which is no category. "7.4" gives
    // fraud, the fourth.
    return categoryOfDnsCode(form.match(code).captured(1).toInt());
}

void setFilterActive(bool active)
{
    // An unchanged state isn't written, so the time below stays that of the last real change. An
    // unknown state equals neither value and is always written.
    if (DNSFilterEventSink::isFilterActive() == active)
        return;
    AppGroup::defaults().set(activeKey, active);
    AppGroup::defaults().set("dnsFilterChangedAt.v1", Clock::shared().now());
}

} // namespace

void DNSFilterEventSink::handle(const QString &event)
{
    const auto object = QJsonDocument::fromJson(event.toUtf8()).object();
    const auto type = object["type"].toString();
    if (type == "blocked")
        takeCounts(object);
    else if (type == "blocked_domains")
        takeSites(object["items"].toArray());
    else if (type == "filter_state" && object["active"].isBool())
        setFilterActive(object["active"].toBool());
}

void DNSFilterEventSink::flushNow()
{
    // An empty timer is what lets scheduleFlush() start the wait for the next batch.
    flush_.reset();
    writeSites();
    dropClearedCounts();
    DNSProtectionDayStore::addCodes(std::exchange(codes_, {}));
    DNSProtectionDayStore::add(std::exchange(counts_, {}));
}

void DNSFilterEventSink::resetFilterState()
{
    setFilterActive(true);
}

std::optional<bool> DNSFilterEventSink::isFilterActive()
{
    return AppGroup::defaults().get<bool>(activeKey);
}

void DNSFilterEventSink::takeCounts(const QJsonObject &event)
{
    using enum DNSProtectionCategory;
    // This comes before anything is added; otherwise the next check would throw out this event's
    // counts along with the old ones.
    dropClearedCounts();
    // These three have counts of their own; the others are told by their codes alone.
    for (const auto category : {ads, trackers, adult})
        addCount(counts_[category], countOf(event[textOf(category)]));
    const auto codes = event["codes"].toObject();
    for (auto code = codes.begin(); code != codes.end(); ++code) {
        const auto category = categoryOf(code.key());
        const auto count = countOf(code.value());
        // An empty category compares as less than any other, so unknown codes fail this test and
        // the next. With "ads": 5 and the codes "7.1": 5 and "7.4": 2, ads rises by 5, fraud by 2,
        // and "7.1" is kept for the countries without being counted as ads twice.
        if (category > adult)
            addCount(counts_[*category], count);
        else if (category && category != adult && count > 0)
            addCount(codes_[code.key()], count);
    }
    scheduleFlush();
}

void DNSFilterEventSink::takeSites(const QJsonArray &items)
{
    dropClearedSites();
    for (const QJsonValue item : items) {
        if (!item["domain"].isString() || !item["code"].isString())
            continue;
        // An item without a usable "n" still stands for one blocked query.
        DNSBlockedSitesStore::Hit hit{item["domain"].toString().toLower(), item["code"].toString(),
                                      std::max<qint64>(1, countOf(item["n"]))};
        const auto key = hit.domain + '|' + hit.code;
        // The pending count is added to the new hit, which then replaces the old: 3 and then 2
        // give 5. The explicit 0 matters, because a Hit starts at 1 by default.
        addCount(hit.count, sites_.value(key, {.count = 0}).count);
        sites_.insert(key, hit);
    }
    lastSiteAt_ = Clock::shared().now();
    // A burst of different domains is written early to bound the memory; the counts still wait for
    // the timer.
    if (sites_.size() > maxPendingSites)
        writeSites();
    scheduleFlush();
}

/// A sign-out clears the store before the tunnel stops, and these would become the next account's.
void DNSFilterEventSink::dropClearedCounts()
{
    // The known number is updated in the same step, so one clearing drops the pending counts only
    // once.
    if (const auto clearings = DNSProtectionDayStore::clearings(); std::exchange(clearings_, clearings) != clearings) {
        counts_ = {};
        codes_.clear();
    }
}

/// What came before the person cleared the list must not come back with the time of the next write.
void DNSFilterEventSink::dropClearedSites()
{
    const double cleared = DNSBlockedSitesStore::clearedAt();
    // A mark later than now comes from a clock that ran ahead and says nothing about these sites,
    // so they stay.
    if (lastSiteAt_ <= cleared && cleared <= Clock::shared().now())
        sites_.clear();
}

void DNSFilterEventSink::writeSites()
{
    dropClearedSites();
    DNSBlockedSitesStore::record(std::exchange(sites_, {}).values());
}

void DNSFilterEventSink::scheduleFlush()
{
    const bool hasNews = !sites_.isEmpty() || !codes_.isEmpty() || counts_ != DNSProtectionCounts();
    // A running timer isn't restarted, so steady traffic can't put off the write: events at 0 and
    // 7 seconds are both written at 10.
    if (hasNews && !flush_)
        flush_ = Clock::shared().after(flushDelay, [this] { flushNow(); });
}
