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
        int tried = 0;
        /// How many of those needed a short hello.
        int shortHello = 0;
        /// "host@address:reason" for each that failed before the end.
        QStringList fails;
    };
    /// How far an exchange got: whether another host may be asked.
    enum class FailureKind { neverConnected, afterConnect, never };

    static constexpr auto raceCeiling = 5s;
    static constexpr auto hedgeDelay = 3s;
    static constexpr auto stickySeconds = 1800s;
    static constexpr auto penaltySeconds = 60s;

    static APIHosts &shared();

    /// The service's answer, whatever its status. A request that may be repeated goes to a second endpoint
    /// when the first has been silent for a while; any other is sent again only when it reached nobody. The
    /// session must outlive the call. Throws URLError.
    Task<Response> data(Request request, Session &session);
    /// The endpoint that answers first, or nothing.
    Task<std::optional<Endpoint>> findLive(Seconds ceiling = raceCeiling);

    /// The service's host names, in the order in which they are tried.
    QStringList all() const;
    QStringList currentOrder() const;
    bool isAPIHost(const QString &host) const;
    /// Whether a host is reached with TLS 1.2 at most, whose first message is short: all but the main one.
    bool needsShortHello(const QString &host) const;

    void noteAnswered(const QString &host);
    void setWinner(const Endpoint &endpoint);
    std::optional<Endpoint> currentWinner() const;
    void dropWinner(const Endpoint &endpoint);
    void penalize(const QString &host);

    static FailureKind failureKind(const std::exception &error);
    /// "dns", "timeout"…, as reports call it.
    static QString resultOutcome(const std::exception &error);

    /// Told how each endpoint fared, "ok" or else; repeated outcomes are held back. The TLS version is "1.2" or "1.3".
    std::function<void(const Endpoint &endpoint, const QString &outcome, const QString &tls)> onResult;
    std::function<void(const RaceReport &report)> onRace;
};
