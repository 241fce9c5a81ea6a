#pragma once

struct VPNError;

/// Whether the tunnel was not tried, since the extension couldn't read its credentials.
bool isKeychainLocked(const VPNError &error);

/// The reason under a failed connect, in the person's language. What the tunnel, its engine and the service say
/// themselves is for the log.
QString connectFailureText(const std::exception_ptr &error);
