#pragma once

#include "Platform/http/Request.h"
#include "Platform/http/Response.h"
#include "Platform/tasks/Task.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/policy/ClientPolicy.h"

// The tunnel's own conversation with the service. Unlike the API client it never refreshes the token, makes no
// identity for the device, and ends no session.

/// How such a request travels: to the service's direct address when one is stored, and otherwise over its hosts.
struct ZuriruTransport {
    /// How long the whole exchange at the direct address may take.
    Seconds directLimit = 12s;
    Seconds idleLimit = 12s;
    Seconds totalLimit = 20s;
    /// Takes the place of the program's own route; see APIHosts::route.
    std::optional<Route> route;
    /// When set, a direct address that fails is told here, and the hosts are tried after all.
    ClientPolicy::Log fallBack;

    /// The service's direct address, which the application stores; empty when there is none.
    static QString directIP();
    static void setDirectIP(const QString &address);
};

/// Adds what tells which program asks. Nothing when no answer came.
Task<std::optional<Response>> sendZuriruRequest(Request request, ZuriruTransport transport);

/// Questions in the name of the person who was signed in when this was made. Once they have signed out, in whatever
/// program, there are no more answers.
class ZuriruRequests {
public:
    /// Nothing without a token.
    static std::optional<ZuriruRequests> ofSignedIn(ZuriruTransport transport = {});

    /// Gets a path below the service's base URL.
    Task<std::optional<Response>> ask(QString path) const;
    /// The text of a list of configurations. It may be anybody's, so nothing of person or device goes there.
    Task<std::optional<QString>> fetchList(QString url) const;

    bool namesDevice = true;
    /// A list counts whatever its HTTP status.
    bool takesAnyStatus = false;

private:
    bool isCurrent() const;

    ZuriruTransport transport_;
    QString token_;
    std::optional<qint64> userId_;
    AccountEpoch epoch_;
};

/// The device's identity, if the application has made one.
std::optional<QString> zuriruDeviceId();

/// "/vpn/assignment" with those of the items that have a value.
QString assignmentPath(const QList<std::pair<QString, QString>> &query);
/// The JSON object of an answer with the status 200.
std::optional<QJsonObject> objectOf(const std::optional<Response> &response);
/// Where the person's list is, by a reply of "/vpn/config".
std::optional<QString> subscriptionUrlOf(const QJsonObject &reply);
