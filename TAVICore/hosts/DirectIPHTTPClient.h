#pragma once

#include "Platform/http/Session.h"

/// Sends requests to the service at a literal address, for when its names can't be resolved. The server must
/// still prove to be the host that the URL names, with the service's own keys.
class DirectIPHTTPClient {
public:
    static DirectIPHTTPClient &shared();
    DirectIPHTTPClient();

    /// The limit counts for the whole exchange. Redirects aren't followed. Throws URLError.
    Task<Response> perform(Request request, QString ip, Seconds limit);

private:
    Session session_;
};
