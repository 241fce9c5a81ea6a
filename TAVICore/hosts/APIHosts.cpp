/*
 * Sends requests for the service to an endpoint that works, and remembers which one did. data() is
 * the way in: a repeatable request goes to race(), which brings in a second endpoint after a
 * delay, any other to a recent winner or one that findLive() has just probed. Both paths end in
 * send(), which rewrites the host, picks the transport and records the outcome. They share
 * preferred_, winner_ and penalizedUntil_, whose entries run out on the since-boot clock and
 * decide where the next request starts.
 */
#include "TAVICore/hosts/APIHosts.h"

#include "Platform/tasks/Timing.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/hosts/CertificatePinningDelegate.h"
#include "TAVICore/hosts/DirectIPHTTPClient.h"
#include "TAVICore/log/AppLogger.h"

namespace {

/// Goes on while the computer sleeps: a host that was the first choice last night says little of this morning.
Seconds now()
{
    return Clock::shared().sinceBoot();
}

/// What the brand says, worked out once: every request asks for it several times.
struct BakedHosts {
    // The members below are filled before this body runs. With main host A and fallbacks B and C,
    // the list starts as A, B, C and becomes B, C, A for the default base URL.
    BakedHosts()
    {
        // The brand's own service is asked at its other hosts first.
        if (BrandInfo::apiBaseURL() == QLatin1StringView(BrandConfig::defaultAPIBaseURL))
            inOrder.append(inOrder.takeFirst());
        inOrder.removeDuplicates();
    }

    const QString main = BrandInfo::apiHost();
    // Uses main, so it must stay declared after it.
    QStringList inOrder = QStringList{main} + BrandInfo::apiFallbackHosts();
};

} // namespace

APIHosts &APIHosts::shared()
{
    return World::shared<APIHosts>();
}

const QStringList &APIHosts::baked()
{
    return World::shared<BakedHosts>().inOrder;
}

// Duplicates keep their first place, so the document decides the order. A document with B and an
// unpinned stranger X, and baked hosts A and B, give B, A.
QStringList APIHosts::order(const std::optional<APIHostsPayload> &document)
{
    const auto &known = baked();
    QStringList hosts;
    for (const auto &entry : document ? document->hosts : QList<APIHost>()) {
        if (known.contains(entry.host) || !entry.spki.isEmpty())
            hosts << entry.host;
    }
    hosts << known;
    hosts.removeDuplicates();
    return hosts;
}

QStringList APIHosts::currentOrder() const
{
    auto hosts = all();
    // Place 0 needs no move, and -1 means that the host has left the list since it answered.
    if (const auto place = hosts.indexOf(preferred_.value); place > 0 && preferred_.end > now())
        hosts.move(place, 0);
    return hosts;
}

bool APIHosts::isAPIHost(const QString &host) const
{
    const auto name = host.toLower();
    return baked().contains(name) || all().contains(name);
}

bool APIHosts::needsShortHello(const QString &host) const
{
    return host.toLower() != World::shared<BakedHosts>().main && isAPIHost(host);
}

void APIHosts::noteAnswered(const QString &host)
{
    const auto name = host.toLower();
    const auto place = all().indexOf(name);
    if (place < 0)
        return;
    if (place > 0 && preferred_.value != name)
        AppLogger::api.info("APIHosts: %@ answered — first for %lds", name, qint64(stickySeconds / 1s));
    // When the first host of the regular order answers, the preference is cleared and that order
    // holds again.
    preferred_ = place > 0 ? Until<QString>{name, now() + stickySeconds} : Until<QString>();
}

void APIHosts::setWinner(const Endpoint &endpoint)
{
    winner_ = {endpoint, now() + stickySeconds};
    noteAnswered(endpoint.host);
}

std::optional<APIHosts::Endpoint> APIHosts::currentWinner() const
{
    // A winner also stops counting when its host is no longer one of the service's.
    return winner_.end > now() && isAPIHost(winner_.value.host) ? std::optional(winner_.value) : std::nullopt;
}

void APIHosts::penalize(const QString &host)
{
    // A penalty concerns the host, so the winner goes whichever address it had. dropWinner() asks
    // for the very same endpoint.
    if (winner_.value.host == host)
        winner_ = {};
    penalizedUntil_[host] = now() + penaltySeconds;
}

void APIHosts::dropWinner(const Endpoint &endpoint)
{
    if (winner_.value == endpoint)
        winner_ = {};
}

Request APIHosts::request(Request request, const QString &host)
{
    if (hostOf(request.url) != host)
        request.url = url(request.url, host);
    return request;
}

QString APIHosts::url(QString url, const QString &host)
{
    // The first group keeps the scheme and any user info. The rest matches the host alone, also an
    // IPv6 address in brackets, so port, path and query stay as they are.
    static const QRegularExpression hostInURL(R"(\A([a-z]+://(?:[^/?#@]*@)?)(?:\[[^\]]*\]|[^/?#:]*))",
                                              QRegularExpression::CaseInsensitiveOption);
    return url.replace(hostInURL, "\\1" + host);
}

Task<Response> APIHosts::data(Request request, Session *session)
{
    // With a single host there is nothing to choose from, and a foreign address must keep its
    // host.
    if ((baked().size() < 2 && all().size() < 2) || !isAPIHost(hostOf(request.url)))
        co_return co_await session->send(request);
    const auto winner = currentWinner();
    if (isIdempotent(request.method))
        co_return co_await race(request, winner ? *winner : Endpoint{currentOrder().first()}, session);

    // This request can't simply be repeated, so without a recent winner a harmless probe first
    // finds an endpoint that answers.
    const auto first = winner ? winner : co_await findLive(raceCeiling, request.route);
    if (!first)
        throw URLError(co_await isCancelled() ? URLError::Cancelled : URLError::TimedOut);
    // The failure is kept for later because co_await isn't allowed inside a catch block.
    std::exception_ptr failure;
    try {
        co_return co_await send(request, *first, session);
    } catch (...) {
        failure = std::current_exception();
    }
    // A cancelled call says nothing about the host, which therefore gets no penalty.
    if (co_await isCancelled())
        std::rethrow_exception(failure);
    // Comes before the next search, so that findLive() asks the other hosts first.
    penalize(first->host);
    const auto second =
        shouldTryNextHost(failure, request.method) ? co_await findLive(raceCeiling, request.route) : std::nullopt;
    // The search may come back to the same endpoint when no other answers; the first failure is
    // then the one to tell.
    if (!second || second == first)
        std::rethrow_exception(failure);
    co_return co_await send(request, *second, session);
}

/// Sends the request to the preferred endpoint, and after a while to another one as well. The first answer
/// counts, and an early failure leaves the other its time.
Task<Response> APIHosts::race(Request request, Endpoint preferred, Session *session)
{
    const Promise<Response> answer;
    std::exception_ptr firstFailure;
    // Attempts that haven't failed yet. The last one to fail ends the race.
    int open = 2;
    const auto gaveUp = [&](const std::exception_ptr &failure) {
        --open;
        // A certificate failure ends the race at once, without waiting for the other attempt.
        if (isPinOrTrustFailure(failure))
            return answer.failWith(failure);
        // A null failure, from a search that found only the preferred endpoint again, leaves the
        // place free for the error of the preferred attempt.
        firstFailure = firstFailure ? firstFailure : failure;
        if (open > 0)
            return;
        dropWinner(preferred);
        answer.failWith(firstFailure);
    };
    // Declared after the locals that the attempts capture by reference, so it is destroyed before
    // them.
    TaskOwner attempts;
    attempts.start([&]() -> Task<> {
        try {
            answer.finish(co_await send(request, preferred, session));
        } catch (...) {
            gaveUp(std::current_exception());
        }
    });
    attempts.start([&]() -> Task<> {
        // The head start of the preferred endpoint. If that one fails after 1 s, the second
        // attempt still waits out its 3 s.
        co_await sleep(hedgeDelay);
        const auto other = co_await findLive(raceCeiling, request.route);
        if (!other || other == preferred)
            co_return gaveUp(other ? nullptr : std::make_exception_ptr(URLError(URLError::TimedOut)));
        try {
            answer.finish(co_await send(request, *other, session));
        } catch (...) {
            gaveUp(std::current_exception());
        }
    });
    if (const auto first = co_await answer.unlessCancelled())
        co_return *first;
    throw URLError(URLError::Cancelled);
}

Task<Response> APIHosts::send(Request request, Endpoint endpoint, Session *session)
{
    request = APIHosts::request(request, endpoint.host);
    std::exception_ptr failure;
    try {
        Response answer;
        // A literal address gets at least 10 s: a limit of 5 s becomes 10 s, one of 30 s stays.
        if (!endpoint.ip.isEmpty())
            answer = co_await DirectIPHTTPClient::shared().perform(request, endpoint.ip,
                                                                   std::max<Seconds>(10s, request.timeLimit));
        else
            answer = co_await (needsShortHello(endpoint.host) ? &session->twin() : session)->send(request);
        // Any response makes the endpoint the winner, whatever its status, and starts the sticky
        // time anew.
        setWinner(endpoint);
        reportResult(endpoint, "ok");
        co_return answer;
    } catch (...) {
        failure = std::current_exception();
    }
    if (!co_await isCancelled())
        reportResult(endpoint, resultOutcome(failure));
    std::rethrow_exception(failure);
}

Task<std::optional<APIHosts::Endpoint>> APIHosts::findLive(Seconds ceiling, std::optional<Route> by)
{
    QStringList hosts;
    QStringList penalized;
    // A host without a penalty yields zero here, which lies in the past, so it joins the first
    // group.
    for (const auto &host : currentOrder())
        (penalizedUntil_.value(host) > now() ? penalized : hosts) << host;

    RaceReport report;
    const auto start = now();
    // The penalized group is searched when the first has no winner. Each has the full ceiling, so
    // with 8 s a search without any answer can take about 16 s.
    for (const auto &group : {hosts, penalized}) {
        if (!report.winner && !group.isEmpty())
            co_await search(group, ceiling, by, &report);
        if (co_await isCancelled())
            co_return std::nullopt;
    }
    report.ms = qint64((now() - start) / 1ms);
    if (const auto &winner = report.winner)
        AppLogger::api.info("APIHosts: race won by %@ %@", winner->host, winner->ip.isEmpty() ? "(none)" : winner->ip);
    reportRace(report);
    co_return report.winner;
}

/// Probes all endpoints of the hosts at once, until one answers.
Task<> APIHosts::search(QStringList hosts, Seconds ceiling, std::optional<Route> by, RaceReport *report)
{
    // The hosts must not be empty: without a probe nothing would finish the promise, and the wait
    // below would go on until cancelled.
    const auto candidates = endpointsOf(hosts);
    const Promise<> over;
    qsizetype open = candidates.size();
    Session session({.idleLimit = ceiling,
                     .totalLimit = ceiling,
                     .trust = CertificatePinningDelegate(),
                     .route = route,
                     .followsRedirects = false});
    // Declared after the session, the promise and the counter, which the probes use by reference,
    // so it is destroyed first.
    TaskOwner probes;
    for (const auto &candidate : candidates) {
        ++report->tried;
        report->shortHello += needsShortHello(candidate.host);
        probes.start([&, candidate]() -> Task<> {
            const auto outcome = co_await probe(candidate, &session, ceiling, by);
            // The first "ok" wins. Later successes change nothing, and later failures aren't
            // listed.
            if (outcome == "ok" && !report->winner) {
                report->winner = candidate;
                over.finish();
            } else if (!report->winner) {
                // A host tried by name whose lookup failed is listed as "host@none:dns".
                report->fails << candidate.host + '@' + (candidate.ip.isEmpty() ? "none" : candidate.ip) + ':'
                        + outcome;
                if (--open == 0)
                    over.finish();
            }
        });
    }
    co_await over.unlessCancelled();
}

/// Every host by its name, then at each of its signed addresses.
QList<APIHosts::Endpoint> APIHosts::endpointsOf(const QStringList &hosts)
{
    QList<Endpoint> endpoints;
    for (const auto &host : hosts)
        endpoints << Endpoint{host};
    // Names come before addresses: hosts A and B, where A has the address x, give A, B, A at x.
    for (const auto &host : hosts) {
        const auto known = SignedAPIHosts::shared().host(host);
        for (const auto &ip : known ? known->ips : QStringList())
            endpoints << Endpoint{host, ip};
    }
    return endpoints;
}

/// Any answer will do. The probe tells nothing of who asks.
Task<QString> APIHosts::probe(Endpoint endpoint, Session *session, Seconds ceiling, std::optional<Route> by) const
{
    Request request{.url = BrandInfo::apiBaseURL() + "/subscription/plans", .timeLimit = ceiling, .route = by};
    request = APIHosts::request(request, endpoint.host);
    try {
        if (endpoint.ip.isEmpty()) {
            request.method = "HEAD";
            co_await (needsShortHello(endpoint.host) ? &session->twin() : session)->send(request);
        } else {
            co_await DirectIPHTTPClient::shared().perform(request, endpoint.ip, ceiling);
        }
        co_return "ok";
    } catch (...) {
        // A failure becomes a word instead of an exception, so search() can count each probe that
        // ends.
        co_return resultOutcome(std::current_exception());
    }
}

void APIHosts::reportResult(const Endpoint &endpoint, const QString &outcome)
{
    // The key includes the address, so a host's name and each of its addresses are held back
    // separately.
    auto &last = reported_[endpoint.host + '@' + endpoint.ip];
    // A changed outcome is told at once, the same one again after 1800 s.
    if (!onResult || (last.value == outcome && last.end >= now()))
        return;
    last = {outcome, now() + 1800s};
    onResult(endpoint, outcome, needsShortHello(endpoint.host) ? "1.2" : "1.3");
}

void APIHosts::reportRace(const RaceReport &report)
{
    const bool won = report.winner.has_value();
    // A change between won and lost is told at once, the same result again after 60 s, whichever
    // endpoint won.
    if (!onRace || (reportedRace_.value == won && reportedRace_.end >= now()))
        return;
    reportedRace_ = {won, now() + 60s};
    onRace(report);
}
