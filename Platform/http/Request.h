#pragma once

#include "Platform/http/Headers.h"
#include "Platform/time/Clock.h"

enum class Route;

/// What caches on the way may answer. We keep none of our own, so that Protocol and IgnoreLocal differ
/// only for the reader.
enum class CachePolicy { Protocol, IgnoreLocal, IgnoreAll };

/// What is sent to a server, through a Session or a client of one's own.
///
///     Request request{.method = "POST", .url = "https://api.example/v1/report", .body = json};
///     request.headers.set("Content-Type", "application/json");
struct Request {
    QString method = "GET";
    /// Goes out as it stands here, escapes and all.
    QString url;
    Headers headers;
    std::optional<QByteArray> body;
    /// How long the server may keep silent.
    Seconds timeLimit = 60s;
    /// These two take the place of the session's.
    std::optional<CachePolicy> cachePolicy;
    std::optional<Route> route;
    /// A literal address to dial; the name for TLS and "Host" still comes from the URL.
    QString address;
};

/// The host of a URL as resolvers and certificates know it, and as hosts are compared: in lower case, an
/// international name encoded.
inline QString hostOf(const QString &url)
{
    return QUrl(url).host(QUrl::FullyEncoded);
}

/// Whether a request by this method may reach a server twice. A second DELETE would be answered as a failure.
inline bool isIdempotent(const QString &method)
{
    return method == "GET" || method == "HEAD" || method == "PUT" || method == "OPTIONS";
}
