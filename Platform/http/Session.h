#pragma once

#include "Platform/http/Request.h"
#include "Platform/http/Response.h"
#include "Platform/http/URLError.h"
#include "Platform/tls/Connection.h"

enum class TrustAnswer {
    Use, // talk to the server, whatever else is said of it
    Default, // as the system's trust says
    Cancel, // the request fails with URLError::Cancelled
};

/// Judges a server, once for each connection, before a byte of a request goes out. The chain is what the
/// server presented, its own certificate first, and nothing of it is verified. The host is that of hostOf().
using TrustDelegate = std::function<TrustAnswer(const QString &host, const QList<QSslCertificate> &presented)>;

struct SessionOptions {
    /// How long a server may keep silent; the smaller of this and the request's own limit counts.
    Seconds idleLimit = 60s;
    /// For the whole exchange, redirects included.
    Seconds totalLimit = 7 * 24h;
    CachePolicy cachePolicy = CachePolicy::Protocol;
    TLSVersion highestTLS = TLSVersion::v13;
    TrustDelegate trust;
    Route route = Route::System;
    /// In bytes, unpacked. A larger body fails as a bad response, as soon as it has grown beyond this.
    qsizetype largestReply = 16 << 20;
    /// The hosts of one service, among which a redirect keeps all of a request.
    std::function<bool(const QString &host)> isOwnHost;
    /// Otherwise a redirect is an answer like any other.
    bool followsRedirects = true;
    /// From plain HTTP too, where anybody on the way can redirect. From https, nothing else is followed anyway.
    bool redirectsToHTTPSOnly = false;
};

/// Sends HTTP requests, and keeps their connections for the next ones but nothing else: no cookies, no
/// cache, no passwords. Redirects are followed; neither the body nor what tells who asks reaches a stranger.
///
///     const auto response = co_await session.send({.url = "https://api.example/v1/profile"});
class Session {
public:
    explicit Session(SessionOptions options = {});
    Session(const Session &) = delete;
    /// Requests still under way fail as cancelled.
    ~Session();

    /// Every HTTP status is an answer; only a failed transport throws, as URLError. Cancelling the
    /// task that waits ends the request at once.
    Task<Response> send(Request request);

    /// This session with TLS 1.2 at most. Made once, and ends with this one.
    Session &twin();

    /// Takes no further request; those under way may end.
    void finishAndInvalidate();
    /// Takes no further request; those under way fail as cancelled.
    void invalidateAndCancel();

private:
    struct Transfers;

    std::shared_ptr<Transfers> transfers_;
    std::unique_ptr<Session> twin_;
};
