#pragma once

/// The reason under a failed connect, in the person's language. What the tunnel, its engine and the service say
/// themselves is for the log.
QString connectFailureText(const std::exception_ptr &error);
