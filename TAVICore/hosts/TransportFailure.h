#pragma once

/// How far a failed exchange got, and so whether another host may be asked: it never reached the server, it
/// broke off later, or another host must not be asked.
enum class FailureKind { neverConnected, afterConnect, never };

FailureKind failureKind(const std::exception_ptr &error);
/// Whether a server's certificate was the reason. A pin that we refused is none: another host may do.
bool isTrustFailure(const std::exception_ptr &error);
/// The word for it in reports: "dns", "connect", "tls", "pin", "timeout", "lost" or "other".
QString outcomeOf(const std::exception_ptr &error);
