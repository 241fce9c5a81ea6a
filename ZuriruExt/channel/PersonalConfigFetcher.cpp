#include "ZuriruExt/channel/PersonalConfigFetcher.h"

#include "Platform/json/Json.h"
#include "Platform/tasks/Timing.h"
#include "Platform/texts/Format.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "ZuriruExt/channel/ServiceChannelTransport.h"
#include "ZuriruExt/channel/VPNTransition.h"

void PersonalConfigFetcher::fetchPersonalConfigIfNeeded()
{
    if (hasStarted_ || cachedPersonalConfig())
        return;
    auto service = ZuriruRequests::ofSignedIn(serviceChannelTransport(10s));
    if (!service)
        return log("no token in the shared keychain — cannot fetch");
    service->namesDevice = false;
    service->takesAnyStatus = true;
    hasStarted_ = true;
    log("no personal config cached and the window is nearly up — fetching through the live channel");
    tasks_.start(fetch(*service));
}

Task<> PersonalConfigFetcher::fetch(ZuriruRequests service)
{
    const auto url = co_await askSubscriptionUrl(service);
    if (!url) {
        const auto ip = ZuriruTransport::directIP();
        co_return log(formatted(u"hop 1 gave no subscription url after %d attempts (ip=%@)",
                                ClientPolicy::count("personalConfigHopAttempts"), ip.isEmpty() ? "dns" : ip));
    }
    const auto list = co_await service.fetchList(*url);
    if (!list)
        co_return log("hop 2 returned nothing readable");
    const auto config = firstConfigLine(*list);
    if (!config)
        co_return log("no personal line in the response");
    if (!cachePersonalConfig(*config))
        co_return log("the personal config could not be put into the keychain");
    log("personal config cached — the cap can now hand over instead of cutting");
    postVPNTransition({.event = "service-channel", .stage = "selffetch", .reason = "ok"});
}

Task<std::optional<QString>> PersonalConfigFetcher::askSubscriptionUrl(ZuriruRequests service)
{
    for (int attempt = 1;; ++attempt) {
        if (const auto response = co_await service.ask("/vpn/config"))
            co_return subscriptionUrlOf(tryDecode<QJsonObject>(response->body).value_or(QJsonObject()));
        if (attempt >= ClientPolicy::count("personalConfigHopAttempts"))
            co_return std::nullopt;
        log(formatted(u"hop 1 attempt %d failed — retrying", attempt));
        co_await sleep(0.4s);
    }
}
