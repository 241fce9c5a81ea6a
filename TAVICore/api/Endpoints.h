/*
 * Turns a path and a body record into a Request, sends it through exchange() and decodes the
 * response into the type the caller names. The verb templates all lead to ask(), which decodes
 * nothing for a void Reply. decoded() also passes on the VPN configuration and the signed
 * documents that a reply may carry.
 */
#pragma once

// The request operations of APIClient, for the files that hold its endpoints.

#include "Platform/json/Json.h"
#include "TAVICore/account/SignIn.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/api/Replies.h"

template <class Reply> Task<Reply> APIClient::get(QString path, APIOptions options)
{
    return ask<Reply>({.url = path}, options);
}

template <class Reply, class Body> Task<Reply> APIClient::post(QString path, const Body &body, APIOptions options)
{
    return ask<Reply>({.method = "POST", .url = path, .body = encode(body)}, options);
}

template <class Reply, class Body> Task<Reply> APIClient::put(QString path, const Body &body)
{
    return ask<Reply>({.method = "PUT", .url = path, .body = encode(body)});
}

template <class Reply, class Body> Task<Reply> APIClient::remove(QString path, const Body &body)
{
    return ask<Reply>({.method = "DELETE", .url = path, .body = encode(body)});
}

template <class Reply> Task<Reply> APIClient::remove(QString path)
{
    return ask<Reply>({.method = "DELETE", .url = path});
}

template <class Reply> Task<Reply> APIClient::ask(Request request, APIOptions options)
{
    const auto response = co_await exchange(std::move(request), std::move(options));
    // For a void Reply the body stays unread, so neither a decoding error nor harvest() can
    // follow.
    if constexpr (!std::is_void_v<Reply>)
        co_return decoded<Reply>(response);
}

template <class Reply> Reply APIClient::decoded(const Response &response)
{
    // The try covers the parsing alone: a JsonError from the steps after it wouldn't be reported
    // as a decoding error of this reply.
    auto reply = [&] {
        try {
            return decode<Reply>(response.body, JsonDates::UtcText);
        } catch (const JsonError &) {
            throw APIError::decodingError();
        }
    }();
    // Decided at compile time, so a Reply without a vpnConfig member compiles as well.
    if constexpr (requires { reply.vpnConfig; })
        announceConfig(reply.vpnConfig);
    harvest(response);
    return reply;
}
