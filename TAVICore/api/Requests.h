#pragma once

#include "Platform/json/Json.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/api/Replies.h"

/// What the operations of the service are written with. Each gives its reply as a record or throws APIError,
/// and stands in the `…API.h` and `…API.cpp` of its subject's folder:
///
///     Task<APIUserProfile> api::updateProfile(UpdateProfileRequest profile)
///     {
///         return put<APIUserProfile>("/user/profile", profile);
///     }
///
/// Paths stand below the brand's base URL, or are whole URLs; what is put into one goes through encoded().
/// Without a record, as in post(path, body), nothing of the reply's body is read. The token, its refresh,
/// the choice of the host and the mapping of errors are taken care of.
namespace api {

inline QString encoded(const QString &value)
{
    return QString::fromLatin1(QUrl::toPercentEncoding(value));
}

/// Takes the signed documents that any reply may bring along.
void harvest(const Response &response);

template <class Reply> Reply decoded(const Response &response)
{
    try {
        auto reply = decode<Reply>(response.body, JsonDates::UtcText);
        harvest(response);
        return reply;
    } catch (const JsonError &) {
        throw APIError::decodingError();
    }
}

/// What those below stand for, where an operation has headers or a time limit of its own.
template <class Reply> Task<Reply> ask(Request request, APIOptions options = {})
{
    const auto response = co_await APIClient::shared().exchange(std::move(request), std::move(options));
    if constexpr (!std::is_void_v<Reply>)
        co_return decoded<Reply>(response);
}

template <class Reply> Task<Reply> get(QString path, APIOptions options = {})
{
    return ask<Reply>({.url = path}, options);
}

template <class Reply = void, class Body> Task<Reply> post(QString path, const Body &body, APIOptions options = {})
{
    return ask<Reply>({.method = "POST", .url = path, .body = encode(body)}, options);
}

template <class Reply = void, class Body> Task<Reply> put(QString path, const Body &body)
{
    return ask<Reply>({.method = "PUT", .url = path, .body = encode(body)});
}

template <class Reply = void, class Body> Task<Reply> remove(QString path, const Body &body)
{
    return ask<Reply>({.method = "DELETE", .url = path, .body = encode(body)});
}

template <class Reply = void> Task<Reply> remove(QString path)
{
    return ask<Reply>({.method = "DELETE", .url = path});
}

} // namespace api
