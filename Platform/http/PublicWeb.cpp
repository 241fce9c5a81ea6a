#include "Platform/http/PublicWeb.h"

#include "Platform/http/Exchange.h"
#include "Platform/network/Address.h"
#include "Platform/tasks/Timing.h"

static Task<Response> exchangeWithPublicHost(Request request, qsizetype mostBytes)
{
    Way way;
    for (const auto &address : co_await Network::shared().resolve(hostOf(request.url))) {
        if (!isPublicAddress(address.toString()))
            throw URLError(URLError::CannotConnectToHost, "not a public address");
        way.addresses << co_await Network::shared().resolve(address.toString());
    }
    const SessionOptions options{.largestReply = mostBytes};
    Exchange exchange(std::make_shared<CurlLoop>(), options, request, way);
    exchange.cutsLargeReply = true;
    co_return co_await exchange.answer();
}

bool PublicWeb::isAllowed(const QUrl &url)
{
    return url.isValid() && url.scheme() == "https" && !url.host().isEmpty() && url.userInfo().isEmpty()
        && url.port(443) == 443;
}

Task<std::optional<Response>> PublicWeb::send(Request request, qsizetype mostBytes)
{
    QUrl url(request.url);
    if (!isAllowed(url))
        co_return std::nullopt;
    url.setPort(port);
    request.url = url.toString(QUrl::FullyEncoded | QUrl::RemoveFragment);
    try {
        co_return co_await withTimeout(request.timeLimit, exchangeWithPublicHost(request, mostBytes));
    } catch (const URLError &) {
    } catch (const ConnectionError &) {
    } catch (const TimedOut &) {
    }
    co_return std::nullopt;
}
