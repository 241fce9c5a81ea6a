/*
 * Counts good moments in the standard defaults and decides after each whether to ask for a review.
 * A bad moment only leaves a time stamp, which holds requests back for a while. The settings come
 * from a cached configuration that may have to be fetched, so a count is stored before that wait.
 * Once a request is made, its time is noted, and the minimum interval runs from there.
 */
#include "TAVICore/prompts/AppRatingPrompter.h"

#include "Platform/world/World.h"
#include "TAVICore/prompts/PromptsAPI.h"

static constexpr auto installDateKey = "rating.install_date";
static constexpr auto connectionsCountKey = "rating.connections_count";
static constexpr auto messagesSentCountKey = "rating.messages_sent_count";
static constexpr auto successfulCallsCountKey = "rating.successful_calls_count";
static constexpr auto lastRequestedAtKey = "rating.last_requested_at";
static constexpr auto requestCountInYearKey = "rating.request_count_in_year";
static constexpr auto requestCountWindowStartKey = "rating.request_count_window_start";
static constexpr auto lastNegativeEventAtKey = "rating.last_negative_event_at";
static constexpr auto userOptedOutKey = "rating.user_opted_out";

static constexpr Seconds day = 24h;

static qint64 count(const char *key)
{
    return Defaults::standard().get<qint64>(key, 0);
}

static void increment(const char *key)
{
    Defaults::standard().set(key, count(key) + 1);
}

static void stamp(const char *key)
{
    Defaults::standard().set(key, Clock::shared().date());
}

AppRatingPrompter::AppRatingPrompter(AppRatingAppKind kind)
    : config({"AppRatingConfigService", "rating", 12h, api::fetchAppRatingConfig}), kind_(kind)
{
    // Written only when missing, so later starts don't move the date and the waiting time after
    // installation can run out.
    if (!Defaults::standard().has(installDateKey))
        stamp(installDateKey);
}

AppRatingPrompter &AppRatingPrompter::shared()
{
    return World::shared<AppRatingPrompter>();
}

Task<> AppRatingPrompter::track(AppRatingEvent event)
{
    // Returns before the settings are needed. A later bad moment overwrites the stamp, so the
    // blackout runs from the latest one.
    if (event.isNegative()) {
        stamp(lastNegativeEventAtKey);
        co_return;
    }
    if (event.kind == AppRatingEvent::vpnConnectedSuccessfully)
        increment(connectionsCountKey);
    else if (event.kind == AppRatingEvent::messageSent)
        increment(messagesSentCountKey);
    else if (event.duration >= 60s)
        increment(successfulCallsCountKey);

    const auto settings = co_await config.current();
    // The moment is judged first, so its "skipped" events are logged even while the counts are too
    // low. Without `requestReview` the request isn't noted, and the interval doesn't start.
    if (isGoodMoment(settings) && hasReachedThreshold(settings) && requestReview)
        ask();
}

bool AppRatingPrompter::isGoodMoment(const AppRatingConfig &settings) const
{
    if (!settings.enabled || Defaults::standard().get(userOptedOutKey, false))
        return false;
    // Five days after installation is too soon with the default of 7. A request never made has no
    // date and holds nothing back.
    if (happenedWithin(installDateKey, day * settings.daysSinceInstall)
        || happenedWithin(lastRequestedAtKey, day * settings.minIntervalDays)) {
        analyticsLogger("rating_prompt_skipped_too_soon");
        return false;
    }
    if (happenedWithin(lastNegativeEventAtKey, Seconds(1min) * settings.negativeContextBlackoutMinutes)) {
        analyticsLogger("rating_prompt_skipped_negative_context");
        return false;
    }
    return true;
}

bool AppRatingPrompter::hasReachedThreshold(const AppRatingConfig &settings) const
{
    // Counts aren't reset by a request: with a threshold of 5, the fifth connection and each later
    // one pass, and from then on only the time limits space the requests.
    if (kind_ == AppRatingAppKind::taviVpn)
        return count(connectionsCountKey) >= settings.taviVpn.thresholds.connectionsCount;
    // Either count is enough here: by default 20 messages, or a single long call.
    return count(messagesSentCountKey) >= settings.velmora.thresholds.messagesSentCount
        || count(successfulCallsCountKey) >= settings.velmora.thresholds.successfulCallsCount;
}

void AppRatingPrompter::ask() const
{
    requestReview();
    stamp(lastRequestedAtKey);
    // Must come before the window is checked below, since `requestCountInYear` may first clear a
    // count whose window has run out. The very first request has no window yet: the count becomes
    // 1 and the window starts now.
    Defaults::standard().set(requestCountInYearKey, requestCountInYear() + 1);
    if (!Defaults::standard().has(requestCountWindowStartKey))
        stamp(requestCountWindowStartKey);
    analyticsLogger("rating_prompt_attempted");
}

qint64 AppRatingPrompter::requestCountInYear()
{
    auto &defaults = Defaults::standard();
    // The year is 365 days from the window's start, not a calendar year. Reading the count is what
    // restarts it, so this getter writes.
    if (defaults.has(requestCountWindowStartKey) && !happenedWithin(requestCountWindowStartKey, 365 * day)) {
        defaults.set(requestCountInYearKey, 0);
        stamp(requestCountWindowStartKey);
    }
    return count(requestCountInYearKey);
}

Task<std::optional<QUrl>> AppRatingPrompter::directReviewURL()
{
    const auto settings = co_await config.current();
    // The iOS link stands in only when the macOS one is absent; one that is present but empty
    // isn't replaced.
    const QUrl url(kind_ == AppRatingAppKind::velmora
                       ? settings.directReviewUrlIosVelmora.value_or("")
                       : settings.directReviewUrlMacOsVpn.value_or(settings.directReviewUrlIosVpn.value_or("")));
    // An absent link makes an empty URL, which isn't valid, so it gives none, as does one without
    // a scheme.
    co_return url.isValid() && !url.isRelative() ? std::optional(url) : std::nullopt;
}

void AppRatingPrompter::directReviewTapped() const
{
    analyticsLogger("rating_direct_link_tapped");
}

void AppRatingPrompter::optOut() const
{
    Defaults::standard().set(userOptedOutKey, true);
    analyticsLogger("rating_user_opted_out");
}
