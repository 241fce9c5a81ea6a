#pragma once

#include "Platform/http/Session.h"
#include "TAVICore/hosts/SignedAPIHosts.h"

/// Reaches the service over whichever of its hosts answers, by name or at a literal address. Every request
/// to the service goes through data().
class APIHosts {
public:
    /// One way to reach the service: a host by its name, or at an address when one is given.
    struct Endpoint {
        QString host;
        QString ip;
        bool operator==(const Endpoint &) const = default;
    };
    /// How a search for a live endpoint went.
    struct RaceReport {
        std::optional<Endpoint> winner;
        qint64 ms = 0;
        qsizetype tried = 0;
        /// How many of those needed a short hello.
        qsizetype shortHello = 0;
        /// "host@address:outcome" for each that failed before the end.
        QStringList fails;
    };

    /// Longer than the 5 s that the C library waits for a DNS server before it asks the next one.
    static constexpr auto raceCeiling = 8s;
    static constexpr auto hedgeDelay = 3s;
    /// How long the endpoint and the host that answered stay the first choice.
    static constexpr auto stickySeconds = 1800s;
    /// How long a host that failed comes last in searches.
    static constexpr auto penaltySeconds = 60s;

    static APIHosts &shared();

    /// The service's answer, whatever its status. A request that may be repeated goes to a second endpoint
    /// when the first has been silent for a while; any other is sent again only when it reached nobody. The
    /// session must outlive the call. Throws URLError.
    Task<Response> data(Request request, Session *session);
    /// The endpoint that answers first, or nothing. Hosts that failed lately are asked when no other answers, and
    /// have the same time again.
    Task<std::optional<Endpoint>> findLive(Seconds ceiling = raceCeiling, std::optional<Route> by = {});

    /// The service's host names, in the order in which they are tried: those of the signed list that we know
    /// or that it pins, then those that the brand names.
    QStringList all() const { return order(SignedAPIHosts::shared().current()); }
    static QStringList order(const std::optional<APIHostsPayload> &document);
    static const QStringList &baked();
    /// The same with the host that answered last in front.
    QStringList currentOrder() const;
    /// Hosts are given as hostOf() gives them.
    bool isAPIHost(const QString &host) const;
    /// The same, for SessionOptions.
    static bool isOwnHost(const QString &host) { return shared().isAPIHost(host); }
    /// Whether a request to this address may say who asks, and its answer be believed: that is for the service's own
    /// hosts alone, and for nobody who listens.
    static bool isConfidential(const QString &url) { return QUrl(url).scheme() == "https" && isOwnHost(hostOf(url)); }
    /// All hosts but the main one are reached with TLS 1.2 at most, whose first message is short.
    bool needsShortHello(const QString &host) const;

    void noteAnswered(const QString &host);
    void setWinner(const Endpoint &endpoint);
    /// The endpoint that answered last, for a while.
    std::optional<Endpoint> currentWinner() const;
    void dropWinner(const Endpoint &endpoint);
    void penalize(const QString &host);

    /// The same request, or address, on another host.
    static Request request(Request request, const QString &host);
    static QString url(QString url, const QString &host);

    // What a failed request means: APIHostsFailures.cpp
    /// It never reached the server, it broke off later, or it must not be sent to another host.
    enum class FailureKind { neverConnected, afterConnect, never };
    static FailureKind failureKind(const std::exception_ptr &error);
    static bool shouldTryNextHost(const std::exception_ptr &error, const QString &method = "GET");
    static bool isNameUnreached(const std::exception_ptr &error);
    /// Whether a server's certificate was the reason. A pin that we refused is none: another host may do.
    static bool isPinOrTrustFailure(const std::exception_ptr &error);
    /// The word for it in reports: "dns", "connect", "tls", "pin", "timeout", "lost" or "other".
    static QString resultOutcome(const std::exception_ptr &error);

    /// How our own requests go, those of searches and to addresses; set before the first one. The tunnel's
    /// process asks past its own tunnel.
    Route route = Route::System;

    /// Told how an endpoint fares, "ok" or else (see resultOutcome), with the highest TLS version it is offered.
    /// A repeated outcome is held back for a while, and so is a repeated race.
    std::function<void(const Endpoint &endpoint, const QString &outcome, const QString &tls)> onResult;
    std::function<void(const RaceReport &report)> onRace;

private:
    Task<Response> race(Request request, Endpoint preferred, Session *session);
    Task<Response> send(Request request, Endpoint endpoint, Session *session);
    Task<> search(QStringList hosts, Seconds ceiling, std::optional<Route> by, RaceReport *report);
    Task<QString> probe(Endpoint endpoint, Session *session, Seconds ceiling, std::optional<Route> by) const;
    static QList<Endpoint> endpointsOf(const QStringList &hosts);

    void reportResult(const Endpoint &endpoint, const QString &outcome);
    void reportRace(const RaceReport &report);

    template <class T> struct Until {
        T value;
        Seconds end{};
    };
    Until<QString> preferred_;
    Until<Endpoint> winner_;
    QHash<QString, Seconds> penalizedUntil_;
    QHash<QString, Until<QString>> reported_;
    Until<bool> reportedRace_;
};
