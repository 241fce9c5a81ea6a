/*
 * Resolves the VPN servers' host names in the background and keeps their IPv4 addresses for ten
 * minutes. known() answers at once with the present set and starts a lookup if that is empty or
 * old; later callers see the result.
 */
#include "TAVICore/network/ServerAddresses.h"

#include "Platform/network/Address.h"
#include "Platform/network/Network.h"
#include "Platform/time/Clock.h"
#include "TAVICore/log/AppLogger.h"

static constexpr auto lifetime = 600s;

static Task<QList<QHostAddress>> addressesOf(QString host)
{
    if (const auto literal = parseIPv4(host); !literal.isNull())
        co_return QList{literal};
    // A host that can't be resolved adds nothing, and the remaining ones are still looked up.
    try {
        co_return co_await Network::shared().resolve(host);
    } catch (const ConnectionError &) {
        co_return QList<QHostAddress>();
    }
}

const QSet<QString> &ServerAddresses::known(const Hostnames &hostnames)
{
    // An empty set never counts as fresh, so after a fruitless first lookup the next call tries
    // again.
    if (!addresses_.isEmpty() && Clock::shared().ageOf(resolvedAt_).value_or(lifetime) < lifetime)
        return addresses_;

    auto names = hostnames ? hostnames() : QStringList();
    names.removeDuplicates();
    if (names.isEmpty()) {
        AppLogger::api.info("PublicIPGeoCache: serverHostnamesProvider returned empty/nil — anti-poisoning DISABLED");
        // The exchange below reads and sets the flag in one step, so calls during a lookup don't
        // start a second.
        addresses_.clear();
    } else if (!std::exchange(isResolving_, true)) {
        tasks_.start(resolve(names));
    }
    // A reference to the live set: resolve() replaces its contents, so don't rely on them across a
    // co_await.
    return addresses_;
}

Task<> ServerAddresses::resolve(QStringList hostnames)
{
    QSet<QString> found;
    for (const auto &host : hostnames) {
        for (const auto &address : co_await addressesOf(host)) {
            if (address.protocol() == QAbstractSocket::IPv4Protocol)
                found << address.toString();
        }
    }
    isResolving_ = false;
    // Also set when nothing was found, so a kept old set is used for another 600 s before the next
    // attempt.
    resolvedAt_ = Clock::shared().now();
    if (found.isEmpty()) {
        AppLogger::api.error(
            "PublicIPGeoCache: resolved 0/%ld VPN-server hostnames (off-main) — DNS likely blocked, %s",
            hostnames.size(), addresses_.isEmpty() ? "anti-poisoning DISABLED" : "keeping the old set");
        co_return;
    }
    addresses_ = found;
    AppLogger::api.info("PublicIPGeoCache: resolved %ld VPN-server IPs from %ld hostnames (off-main)", found.size(),
                        hostnames.size());
}
