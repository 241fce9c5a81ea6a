#pragma once

#include "Platform/http/Headers.h"

/// A server's answer, whatever its status.
struct Response {
    /// Where it came from in the end, after redirects.
    QString url;
    int status = 0;
    Headers headers;
    QByteArray body;
    /// A redirect led to a stranger, who was not told who asks.
    bool isAnonymous = false;
};
