#pragma once

/// Whether a failed request reached nobody, so that another host may get what must not be sent twice.
bool reachedNobody(const std::exception_ptr &error);
/// Whether a server's certificate was the reason. A pin that we refused is none: another host may do.
bool isTrustFailure(const std::exception_ptr &error);
/// The word for it in reports: "dns", "connect", "tls", "pin", "timeout", "lost" or "other".
QString outcomeOf(const std::exception_ptr &error);
