/*
 * Downloads a copy of the signed host list from the brand's mirror and hands the bytes to
 * SignedAPIHosts, which does the verifying. refresh() is the gate that drops calls made too soon
 * or during a fetch; fetch() does the transfer and turns a URLError into a log line.
 */
#include "TAVICore/hosts/APIHostsMirror.h"

#include "Platform/http/Session.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/hosts/SignedAPIHosts.h"
#include "TAVICore/log/AppLogger.h"

APIHostsMirror &APIHostsMirror::shared()
{
    return World::shared<APIHostsMirror>();
}

Task<> APIHostsMirror::refresh(Seconds minInterval)
{
    constexpr auto lastFetch = "apiHosts.mirror.lastFetch";
    const auto url = BrandConfig::current().apiHostsMirror.toString(QUrl::FullyEncoded);
    const double now = Clock::shared().now();
    // A time in the future stems from a clock that was wrong.
    const double last = Defaults::standard().get(lastFetch, 0.0);
    // With an interval of 3600 and now at 10000, a last try at 9000 stops the fetch, while one at
    // 5000 or at 12000 doesn't. Zero means never tried.
    if (url.isEmpty() || busy_ || (last > 0 && last <= now && now - last < minInterval.count()))
        co_return;
    busy_ = true;
    const auto done = qScopeGuard([this] { busy_ = false; });
    // Noted before the transfer, so a failed try also uses up the interval.
    Defaults::standard().set(lastFetch, now);
    co_await fetch(url);
}

Task<> APIHostsMirror::fetch(QString url) const
{
    Session session(
        {.idleLimit = 10s, .totalLimit = 15s, .cachePolicy = CachePolicy::IgnoreLocal, .largestReply = 65536});
    try {
        const auto answer = co_await session.send({.url = url});
        if (answer.status != 200)
            AppLogger::api.info("APIHostsMirror: HTTP %ld", answer.status);
        else if (answer.body.isEmpty())
            AppLogger::api.error("APIHostsMirror: size %ld refused", answer.body.size());
        else
            SignedAPIHosts::shared().offer(answer.body, "mirror");
    } catch (const URLError &error) {
        AppLogger::api.info("APIHostsMirror: %@", error.what());
    }
}
