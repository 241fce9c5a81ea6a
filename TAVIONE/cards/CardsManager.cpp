/*
 * Publishes the home screen's cards, tiles and rails, starting from what Defaults kept of earlier
 * replies. fetch() runs load(), which hands a reply to apply() or, on an API error, notes the
 * failure and leaves the shown values alone. A change of language forces a fetch. While there are
 * no rails, failures also set off a short series of timed retries, which a success ends and makes
 * available again.
 */
#include "TAVIONE/cards/CardsManager.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/http/URLError.h"
#include "Platform/json/Json.h"
#include "Platform/world/World.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/content/ContentAPI.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVICore/log/AppLogger.h"

namespace {

constexpr auto cacheKey = "mobile_cards_cache_v1";
constexpr auto tilesCacheKey = "mobile_cards_tiles_cache_v1";
constexpr auto railsCacheKey = "mobile_cards_rails_cache_v1";
constexpr auto minRefreshInterval = 60s;
constexpr auto failedRetryInterval = 10s;
constexpr std::array emptyRetryDelays = {5s, 10s, 20s};

template <class T> std::optional<T> cached(const char *key)
{
    return tryDecode<T>(Defaults::standard().get<QByteArray>(key, {}));
}

// Observers hear only of a real change, but the stored copy is written on every call.
template <class T> void keep(Published<std::optional<T>> &shown, const char *key, const std::optional<T> &value)
{
    if (shown.get() != value)
        shown = value;
    Defaults::standard().set(key, value ? std::optional(encode(*value)) : std::nullopt);
}

QList<MobileCard> sorted(QList<MobileCard> cards)
{
    // The sort is stable, so cards of equal order stay as the service listed them.
    std::ranges::stable_sort(cards, {}, &MobileCard::order);
    return cards;
}

QString resultCode(const APIError &error)
{
    // A status of 503 gives http_503, and an error without a status gives http_0.
    if (error.kind == APIError::HttpError || error.kind == APIError::ServerError)
        return "http_" + QString::number(error.httpStatusCode.value_or(0));
    if (const auto cause = error.underlyingURLError())
        return cause->code == URLError::TimedOut ? "timeout"
            : cause->code == URLError::Cancelled ? "cancelled"
                                                 : "network";
    return error.kind == APIError::DecodingError ? "decode" : "other";
}

} // namespace

CardsManager &CardsManager::shared()
{
    return World::shared<CardsManager>();
}

CardsManager::CardsManager()
    : tiles(cached<MobileCarouselTiles>(tilesCacheKey)), rails(cached<MobileRails>(railsCacheKey))
{
    show(cached<MobileCardCarousels>(cacheKey).value_or(MobileCardCarousels()));
    language_ =
        LocalizationManager::shared().languageVersion.observe([this](int) { fetch(true); }, Published<int>::SkipFirst);
}

Task<> CardsManager::load(bool force)
{
    const auto began = Clock::shared().sinceBoot();
    const auto isWithin = [&](std::optional<Seconds> moment, Seconds span) { return moment && began - *moment < span; };
    // A moment that isn't set blocks nothing, so the first fetch goes through even when it isn't
    // forced.
    if (!force && (isWithin(lastFetch_, minRefreshInterval) || isWithin(lastFailedFetch_, failedRetryInterval)))
        co_return;

    const auto language = LocalizationManager::shared().currentLanguageCode();
    // Both flags are noted before the wait, because apply() may fill the rails and clears the
    // failure, while the report is about how things stood before.
    const bool hadRails = rails->has_value();
    const bool wasFailing = lastFailedFetch_.has_value();
    // The retry count is copied here, as apply() sets it to zero before a success is reported.
    const auto report = [&, retry = emptyRetryCount_](const QString &result, const QString &ofRails) {
        const auto ms = qint64((Clock::shared().sinceBoot() - began) / 1ms);
        ClientEventQueue::shared().track({.event = "cards_request_result",
                                          .reason = hadRails ? "refresh" : "first_rails",
                                          .result = result,
                                          .context = {{"rails", ofRails}, {"retry", retry}, {"ms", ms}}});
    };
    try {
        const auto reply = co_await api::fetchCards(language);
        // A reply in the former language is dropped without touching the fetch times; the change
        // of language has forced a fetch of its own.
        if (language != LocalizationManager::shared().currentLanguageCode())
            co_return;
        apply(reply);
        // A success is reported if there were no rails before or the last fetch had failed.
        // Routine refreshes that succeed go unreported, so the events can't be used to count
        // fetches.
        if (!hadRails || wasFailing)
            report("ok", railsSummary());
    } catch (const APIError &error) {
        report(resultCode(error), hadRails ? "cached" : "none");
        lastFailedFetch_ = Clock::shared().sinceBoot();
        AppLogger::app.error("[Cards] Server fetch failed, keeping cache: %s", error.what());
        scheduleEmptyRetry();
    }
}

void CardsManager::show(const MobileCardCarousels &carousels)
{
    underButton = sorted(carousels.underButton);
    aboveMap = sorted(carousels.aboveMap);
}

void CardsManager::apply(const MobileCardsResponse &reply)
{
    show(reply.carousels);
    Defaults::standard().set(cacheKey, encode(reply.carousels));
    // A reply without tiles clears them, while one without rails leaves the old rails in place.
    keep(tiles, tilesCacheKey, reply.tiles);
    if (reply.rails)
        keep(rails, railsCacheKey, reply.rails);

    lastFetch_ = Clock::shared().sinceBoot();
    lastFailedFetch_.reset();
    emptyRetry_.reset();
    emptyRetryCount_ = 0;
    AppLogger::app.info("[Cards] Applied server response: under=%ld above=%ld tiles=%ld rails=%s", underButton->size(),
                        aboveMap->size(), reply.tiles ? reply.tiles->builtin.size() : -1, railsSummary());
}

void CardsManager::scheduleEmptyRetry()
{
    // One timer runs at a time. Failures in a row wait 5, 10 and 20 seconds; after the third retry
    // no timer is set until a success resets the count.
    if (rails.get() || emptyRetry_ || emptyRetryCount_ >= std::ssize(emptyRetryDelays))
        return;
    // The retry is forced, since one after 5 seconds would otherwise fall within the ten-second
    // rest after a failure. Emptying emptyRetry_ afterwards lets a later failure schedule the next
    // one.
    emptyRetry_ = Clock::shared().after(emptyRetryDelays[emptyRetryCount_++], [this] {
        fetch(true);
        emptyRetry_.reset();
    });
}

QString CardsManager::railsSummary() const
{
    const auto &all = rails.get();
    return all ? formatted(u"%ld/%ld/%ld", all->configs1.size(), all->configs2.size(), all->speed.size()) : "none";
}
