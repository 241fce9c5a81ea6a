#pragma once

#include "Platform/http/Session.h"

/// Asks the public services that tell an address, or its place, some over plain HTTP, where anybody on the way can
/// answer for them. They are strangers: which ones may be asked is a deployment's setting, a list of hosts in the order
/// of their roles, and without it none is.
class LookupClient {
public:
    /// `user` begins its lines of the log.
    explicit LookupClient(const char *user);

    /// Empty where the deployment names no host for this role.
    static QString url(const QString &scheme, const QString &setting, int role, const QString &path);

    /// The JSON of an answer with the status 200. Any other outcome is logged, and gives nothing.
    Task<std::optional<QJsonValue>> get(QString url);

private:
    const char *user_;
    Session session_;
};
