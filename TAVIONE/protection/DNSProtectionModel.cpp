/*
 * Holds the service's latest state and lays the person's unanswered wishes over it. Switches go
 * through switchOver() and askToChange() to ask(), loads go to ask() directly, and it runs them in
 * the requests_ queue. A successful answer reaches apply(), which stores the state and the
 * tunnel's rules before the caller asks for a reconnect, so the new rules are in place by then.
 * Account epochs keep an answer meant for an earlier session out of the state. The counts shown
 * are merged from this device's stores and the service's.
 */
#include "TAVIONE/protection/DNSProtectionModel.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/texts/Texts.h"
#include "Platform/texts/Wording.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/account/OfflineAccountCache.h"
#include "TAVICore/api/UserFacingError.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/protection/AddCount.h"
#include "TAVICore/protection/DNSProtectionDayStore.h"
#include "TAVICore/protection/DNSProtectionFlags.h"
#include "TAVICore/protection/DayKey.h"
#include "TAVICore/protection/ProtectionAPI.h"
#include "TAVICore/tunnel/EncodedName.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/protection/SafariBlockerModel.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"

// Also names the message, so that forget() can withdraw it.
static constexpr auto failureKey = "protection_change_failed";

static std::optional<DNSProtectionState> offlineCopy()
{
    return OfflineAccountCache::load<DNSProtectionState>(OfflineAccountCache::dnsProtectionState);
}

static QString countryKey(DNSProtectionCategory kind, const QString &country)
{
    return textOf(kind) + '.' + country;
}

static void trackSwitch(const QString &event, DNSProtectionCategory kind, bool on, const QJsonObject &context)
{
    ClientEventQueue::shared().track(
        {.event = event, .state = textOf(kind), .result = on ? "on" : "off", .context = context});
}

/// The names as they stand after "except", in languages that bend them there.
static QString caseForms(QStringList names)
{
    for (auto &name : names) {
        // A result equal to the key means that the language has no such form, and the name stays
        // as it is.
        const QString key = "country_gen_" + name;
        if (const auto form = localized(key); form != key)
            name = form;
    }
    return listText(names);
}

DNSProtectionModel &DNSProtectionModel::shared()
{
    return World::shared<DNSProtectionModel>();
}

DNSProtectionModel::DNSProtectionModel()
{
    Defaults::standard().remove("protection.countryFilter");
    setState(offlineCopy());
    reconnecting_ = reconnect_.isUnderWay.observe([this](bool) { Q_EMIT changed(); }, Published<bool>::SkipFirst);
}

QString DNSProtectionModel::today()
{
    return dayKey(Clock::shared().now());
}

QString DNSProtectionModel::language()
{
    return Texts::shared().language;
}

TaskOwner::Started<void> DNSProtectionModel::load()
{
    readBlockedSites();
    // Sets the flag and tests its old value in one step; a second caller gets the load that is
    // already running.
    if (std::exchange(isLoading_, true))
        return loading_;
    // The keychain may have been locked when the model was made.
    if (!state_)
        setState(offlineCopy());
    Q_EMIT changed();
    return loading_ = tasks_.start([this]() -> Task<> {
        // Read before the request, because apply() overwrites the stored rules with those of the
        // answer, and the comparison below needs the old ones.
        const auto rules = DNSProtectionZuriruRules::load();
        const auto answer = co_await ask(api::fetchDNSProtection(today(), language()));
        // A failed load is just noted here; a failed change also shows a message, through
        // askToChange().
        if (answer.error)
            lastError_ = UserFacingError::message(answer.error);
        if (answer.isTaken && rules != DNSProtectionZuriruRules::load())
            reconnect_.ifBehind();
        isLoading_ = false;
        Q_EMIT changed();
    });
}

TaskOwner::Started<void> DNSProtectionModel::loadAnew()
{
    // This also resets isLoading_; otherwise load() would hand back the load that has just been
    // ended.
    dropRequests();
    return load();
}

void DNSProtectionModel::dropRequests()
{
    // Ended tasks may not reach the lines that count wishes and open exceptions down, so both are
    // reset here by hand.
    tasks_.endAll();
    requests_.endAll();
    isLoading_ = false;
    wishes_.clear();
    openExceptions_ = 0;
}

void DNSProtectionModel::forget()
{
    // Requests end before the stores are emptied, so that a late answer cannot fill them again
    // through apply().
    dropRequests();
    reading_.endAll();
    reconnect_.forget();
    DNSProtectionZuriruRules::clear();
    DNSProtectionFlags::clear();
    DNSProtectionDayStore::clear();
    DNSBlockedSitesStore::wipe();
    SafariBlockerModel::shared().forget();
    MacFeedbackCenter::shared().withdraw(failureKey);

    // This empties the two sets of excepted names as well.
    setState(std::nullopt);
    lastError_.reset();
    blockedSites_.clear();
    setToast(std::nullopt);
}

Task<DNSProtectionModel::Answer> DNSProtectionModel::ask(Task<DNSProtectionState> request)
{
    // The epoch is taken when the request is queued, not when its turn comes, so a change of
    // account during the wait counts too.
    return requests_.add([this, request, asked = AccountEpoch()]() -> Task<Answer> {
        co_await VPNManager::shared().config().rules.reconnecting.ended();
        // The wait above may have been long: a request of the former account is not sent on behalf
        // of the new one.
        if (!asked.isCurrent())
            co_return Answer();
        try {
            const auto state = co_await request;
            // Checked again, since the account can change while the service answers.
            if (asked.isCurrent())
                apply(state);
            co_return Answer{.isTaken = asked.isCurrent()};
        } catch (...) {
            // An error that belongs to the former account is dropped, so that the person is not
            // told of it.
            co_return Answer{.error = asked.isCurrent() ? std::current_exception() : nullptr};
        }
    });
}

Task<bool> DNSProtectionModel::askToChange(Task<DNSProtectionState> request)
{
    // The result is false without any message when the account has changed meanwhile.
    const auto answer = co_await ask(request);
    if (answer.error) {
        lastError_ = UserFacingError::message(answer.error);
        tellOfFailure(*lastError_);
    }
    co_return answer.isTaken;
}

void DNSProtectionModel::tellOfFailure(const QString &why)
{
    MacFeedbackCenter::shared().show({.kind = SystemMessageKind::Error,
                                      .title = localized("protection_change_failed"),
                                      .message = why,
                                      .primaryLabel = localized("ok")},
                                     failureKey);
}

void DNSProtectionModel::apply(const DNSProtectionState &state)
{
    setState(state);
    lastError_.reset();
    OfflineAccountCache::save(state, OfflineAccountCache::dnsProtectionState);
    DNSProtectionFlags::save(state);
    DNSProtectionZuriruRules::save(state);
    SafariBlockerModel::shared().apply(false);
}

void DNSProtectionModel::setState(const std::optional<DNSProtectionState> &state)
{
    // Must come first, because exceptions() reads state_. The sets are derived from it and are
    // rebuilt here with each new state.
    state_ = state;
    exceptedDomains_.clear();
    exceptedNames_.clear();
    for (const auto &exception : exceptions()) {
        // Two forms are kept: encoded domains for finding a covering domain, and lower-case
        // display names for comparing with what the person sees or types.
        exceptedDomains_ << encodedName(exception.domain);
        exceptedNames_ << exception.display.toLower();
    }
}

QList<DNSProtectionDay> DNSProtectionModel::days() const
{
    // The device's days set the frame: a day that the service tells but this list lacks is left
    // out. With 12 counted here and 15 told, the result is 15, not 27, as the service may already
    // hold counts uploaded from here.
    auto days = DNSProtectionDayStore::lastDays(7);
    for (const auto &told : state_ ? state_->days : QList<DNSProtectionDay>()) {
        if (const auto own = std::ranges::find(days, told.date, &DNSProtectionDay::date); own != days.end())
            *own = own->maxed(told);
    }
    return days;
}

DNSProtectionByCountry DNSProtectionModel::byCountry() const
{
    auto counts = state_ && state_->byCountry ? *state_->byCountry : DNSProtectionByCountry();
    const auto rules = DNSProtectionZuriruRules::load().value_or(DNSProtectionZuriruRules::Rules());
    const auto own = DNSProtectionDayStore::lastDaysByCountry(rules.countryByNumber);
    for (const auto &day : own) {
        const auto told = std::ranges::find(counts.days, day.date, &DNSProtectionCountryDay::date);
        // Unlike in days(), the list starts from the service's days, so a day known to this device
        // alone is added.
        if (told == counts.days.end())
            counts.days << day;
        else
            told->counts.raiseTo(day.counts);
    }
    // Takes the last entry as today, so the store's list must hold at least one day and end with
    // the current one.
    counts.today.raiseTo(own.last().counts);
    return counts;
}

bool DNSProtectionModel::isOn(Kind kind) const
{
    // An open wish goes before the state, so that the switch does not jump back while the request
    // runs. With neither wish nor entry the switch is off.
    if (const auto wish = wishes_.find(textOf(kind)); wish != wishes_.end())
        return wish->on;
    const auto entry = state_ ? state_->kind(kind) : std::nullopt;
    return entry && (allowsExceptions(kind) ? entry->enabled : entry->chosen);
}

void DNSProtectionModel::toggle(Kind kind, bool on)
{
    DNSProtectionChange change{.today = today()};
    change.kinds[kind] = on;
    // Runs after apply() has stored the new rules, and not at all when the change fails.
    switchOver(textOf(kind), on, change, [=, this] {
        trackSwitch("dns_protection_toggle", kind, on, {{"screen", "tab"}});
        reconnect_.now();
    });
}

void DNSProtectionModel::switchOver(const QString &key, bool on, const DNSProtectionChange &change,
                                    std::function<void()> whenTaken)
{
    if (!isAvailable())
        return;
    // Counts the requests open for one switch. Turned on and then off before an answer, it holds
    // off with 2 open; the first answer leaves 1 and the switch stays off, the second removes the
    // wish and the state shows again.
    wishes_[key] = {on, wishes_.value(key).openRequests + 1};
    Q_EMIT changed();
    tasks_.start([=, this]() -> Task<> {
        if (co_await askToChange(api::updateDNSProtection(change, language())))
            whenTaken();
        // Reached after a failure as well; without the wish, the switch falls back to what the
        // service last told.
        if (--wishes_[key].openRequests == 0)
            wishes_.remove(key);
        Q_EMIT changed();
    });
}

QList<DNSProtectionCountry> DNSProtectionModel::countryList() const
{
    return state_ && state_->countryList ? *state_->countryList : QList<DNSProtectionCountry>();
}

bool DNSProtectionModel::countryBlocks(Kind kind, const QString &country) const
{
    if (const auto wish = wishes_.find(countryKey(kind, country)); wish != wishes_.end())
        return wish->on;
    // As long as no country settings are known, a country counts as blocked.
    return !state_ || !state_->countries || state_->countries->blocks(kind, country);
}

void DNSProtectionModel::setCountry(Kind kind, const QString &country, bool on)
{
    if (!allowsExceptions(kind))
        return;
    DNSProtectionChange change{.today = today()};
    // Turning ads off for Germany sends {"ads": {"de": false}} as the countries part.
    change.countries.emplace()[textOf(kind)][country] = on;
    switchOver(countryKey(kind, country), on, change, [=, this] {
        trackSwitch("dns_protection_country", kind, on, {{"country", country}});
        reconnect_.soon();
    });
}

QString DNSProtectionModel::countriesSummary() const
{
    // These collect the countries in which a kind is not blocked.
    QStringList ads, trackers;
    for (const auto &[code, name] : countryList()) {
        if (!countryBlocks(Kind::ads, code))
            ads << name;
        if (!countryBlocks(Kind::trackers, code))
            trackers << name;
    }
    // Equal lists need one sentence. If ads pass in Germany and France but trackers in France
    // alone, the lists differ and each gets its own part.
    if (ads == trackers) {
        return ads.isEmpty() ? localized("protection_countries_sum_all")
                             : localized("protection_countries_sum_except", listText(ads));
    }
    QStringList parts;
    if (!ads.isEmpty())
        parts << localized("protection_countries_sum_ads_except", caseForms(ads));
    if (!trackers.isEmpty())
        parts << localized("protection_countries_sum_trk_except", caseForms(trackers));
    return parts.join(" · ");
}

qint64 DNSProtectionModel::blockedSitesToday() const
{
    // Read once, so that all sites are counted for the same day even if midnight passes during the
    // loop.
    const auto day = today();
    qint64 count = 0;
    for (const auto &site : blockedSites_)
        addCount(count, site.days.value(day));
    return count;
}

DNSProtectionCodeTable DNSProtectionModel::codeTable() const
{
    return DNSProtectionCodeTable(state_ && state_->codes ? *state_->codes : QList<DNSProtectionCode>());
}

void DNSProtectionModel::readBlockedSites()
{
    // Ends an earlier read, so that its older result cannot replace the newer one.
    reading_.endAll();
    reading_.start([this]() -> Task<> {
        blockedSites_ = co_await DNSBlockedSitesStore::entriesInBackground();
        Q_EMIT changed();
    });
}

void DNSProtectionModel::clearBlockedSites()
{
    // A read still running could otherwise bring the deleted sites back into the list.
    reading_.endAll();
    DNSBlockedSitesStore::clear();
    blockedSites_.clear();
    ClientEventQueue::shared().track({.event = "dns_protection_sites_clear", .result = "ok"});
    Q_EMIT changed();
}
