#pragma once

#include "Platform/time/Clock.h"

struct TrustZuriruConfig;

// The service channel is a tunnel on the service's own account, for reaching the service where it is blocked. A
// session on it is short: then the person's own configuration takes over, or the channel is cut.

inline constexpr auto serviceChannelWindow = 300s;

/// Whether the marks, or the configuration for the next start, are the channel's.
bool isServiceChannelUp();
/// Whole seconds since the session began.
std::optional<qint64> serviceChannelUptime();
/// All that a tunnel of this configuration may route; empty for no limit.
QStringList serviceChannelRoutes(const QString &config);
/// Keeps a tunnel to these routes, and to resolvers within them.
void restrictServiceChannel(const QStringList &routes, TrustZuriruConfig &config);
/// Whether "vpn_config.json" names the channel with such a limit, so that it carries only the service's traffic.
bool isServiceChannelRestricted();

struct ServiceChannelCapVerdict {
    enum Kind { within, handOver, cut };
    Kind kind = within;
    /// The one to hand over to.
    QString config;
};
/// Says what is to become of a tunnel of this configuration. This is more than a question: for the channel's
/// configuration it also begins the session, unless one has begun.
ServiceChannelCapVerdict serviceChannelCapCheck(const QString &config);

/// Makes it the configuration of the next start, and ends the session. False, and nothing changed, when the file
/// can't be written.
bool handOverToPersonalConfig(const QString &config);
/// Hands over if it can. Otherwise the session's beginning stays on record, so that the channel doesn't come back.
void leaveServiceChannel();

/// The person's own link, kept in the keychain for starts without the application. Never the service account's.
std::optional<QString> cachedPersonalConfig();
bool cachePersonalConfig(const QString &config);
bool removeCachedPersonalConfig();
