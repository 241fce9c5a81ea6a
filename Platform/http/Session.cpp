#include "Platform/http/Session.h"

#include "Platform/http/Exchange.h"
#include "Platform/tasks/Timing.h"

namespace {

URLError offline()
{
    return URLError(URLError::NotConnectedToInternet);
}

Task<Way> findWay(Request request, Route route)
{
    auto &network = Network::shared();
    const QUrl url(request.url);
    const auto host = request.address.isEmpty() ? url.host(QUrl::FullyEncoded) : request.address;
    if (!QStringList{"http", "https"}.contains(url.scheme()) || host.isEmpty())
        throw URLError(URLError::Other, "unsupported URL");

    Way way{.interface = network.interfaceFor(route)};
    try {
        way.addresses = co_await network.resolve(host);
    } catch (const ConnectionError &error) {
        throw network.path->isSatisfied() ? URLError(URLError::CannotFindHost, error.what()) : offline();
    }
    if (way.addresses.first().isLoopback())
        way.interface.clear();
    else if (route == Route::OutsideTunnel && way.interface.isEmpty())
        throw offline();
    co_return way;
}

/// Fields that say nothing about who asks, and may therefore go to any host.
Headers harmless(const Headers &headers)
{
    static const QStringList names = {"accept", "accept-language", "cache-control", "content-type", "user-agent"};
    Headers kept;
    for (const auto &[name, value] : headers) {
        if (names.contains(name.toLower()))
            kept.add(name, value);
    }
    return kept;
}

bool isStranger(const QString &from, const QString &to, const SessionOptions &options)
{
    if (hostOf(from) == hostOf(to) && QUrl(from).port(443) == QUrl(to).port(443))
        return false;
    return !options.isOwnHost || !options.isOwnHost(hostOf(from)) || !options.isOwnHost(hostOf(to));
}

Request redirected(Request request, int status, const QString &to, const SessionOptions &options)
{
    if ((options.redirectsToHTTPSOnly || QUrl(request.url).scheme() == "https") && QUrl(to).scheme() != "https")
        throw URLError(URLError::Other, "refused a redirect to an unencrypted address");
    if (hostOf(request.url) != hostOf(to))
        request.address.clear();
    if ((status == 303 && request.method != "HEAD") || (status < 303 && request.method == "POST")) {
        request.method = "GET";
        request.body.reset();
    }
    request.url = to;
    return request;
}

} // namespace

/// What the requests of a session share, and keep alive when the session goes before them.
struct Session::Transfers {
    const SessionOptions options;
    std::list<Task<Response>> running;
    bool isClosed = false;
    std::shared_ptr<CurlLoop> loop;
    QList<QHostAddress> sourcesBefore;
    Seconds sleptBefore{};

    /// A tunnel that comes or goes, or the computer's sleep, takes the kept connections along: nobody must
    /// wait for them in vain.
    std::shared_ptr<CurlLoop> loopForNow()
    {
        const auto &sources = Network::shared().sources.get();
        const auto slept = Clock::shared().sinceBoot() - Clock::shared().uptime();
        if (!loop || loop->isInDoubt || sources != sourcesBefore || slept > sleptBefore + 60s)
            loop = std::make_shared<CurlLoop>();
        sourcesBefore = sources;
        sleptBefore = slept;
        return loop;
    }

    static Task<Response> send(std::shared_ptr<Transfers> self, Request request)
    {
        if (self->isClosed)
            throw URLError(URLError::Cancelled, "the session has ended");
        const auto place = self->running.insert(self->running.end(), follow(self, std::move(request)));
        const auto leave = qScopeGuard([&] { self->running.erase(place); });
        try {
            co_return co_await withTimeout(self->options.totalLimit, *place);
        } catch (const TimedOut &) {
            throw URLError(URLError::TimedOut);
        } catch (const TaskCancelled &) {
            throw URLError(URLError::Cancelled);
        }
    }

    static Task<Response> follow(std::shared_ptr<Transfers> self, Request request)
    {
        const auto &options = self->options;
        bool isAnonymous = false;
        for (int redirects = 0; redirects <= 20; ++redirects) {
            const auto limit = std::min(options.idleLimit, request.timeLimit);
            const auto way = co_await withTimeout(limit, findWay(request, request.route.value_or(options.route)));
            Exchange exchange(self->loopForNow(), options, request, way);
            auto response = co_await exchange.answer();
            response.isAnonymous = isAnonymous;
            const auto next = exchange.redirect();
            if (!options.followsRedirects || next.isEmpty()
                || !QList{301, 302, 303, 307, 308}.contains(response.status))
                co_return response;
            if (isStranger(request.url, next, options)) {
                request.headers = harmless(request.headers);
                request.body.reset();
                isAnonymous = true;
            }
            request = redirected(request, response.status, next, options);
        }
        throw URLError(URLError::Other, "too many redirects");
    }
};

Session::Session(SessionOptions options) : transfers_(new Transfers{std::move(options)}) {}

Session::~Session()
{
    invalidateAndCancel();
}

Task<Response> Session::send(Request request)
{
    return Transfers::send(transfers_, std::move(request));
}

Session &Session::twin()
{
    if (!twin_) {
        auto options = transfers_->options;
        options.highestTLS = TLSVersion::v12;
        twin_ = std::make_unique<Session>(options);
        twin_->transfers_->isClosed = transfers_->isClosed;
    }
    return *twin_;
}

void Session::finishAndInvalidate()
{
    transfers_->isClosed = true;
    if (twin_)
        twin_->finishAndInvalidate();
}

void Session::invalidateAndCancel()
{
    finishAndInvalidate();
    for (const auto &exchange : std::list(transfers_->running))
        exchange.cancel();
    if (twin_)
        twin_->invalidateAndCancel();
}
