/*
 * Turns the offered locations into entries on this machine, backed by two servers, one prompt and
 * one with a delayed handshake. The constructor starts both, then gives every location an id, a
 * host name and a port that decides how it behaves. Lookups by group afterwards rely on that
 * pairing of locations and entries.
 */
#include "DevService/Catalogue.h"

static QString nameOf(const VPNLocation &location)
{
    return location.group + ".localhost";
}

// The certificate covers the address and every location's name, so one server can answer for all
// of them.
static TestIdentity identityOf(const QList<VPNLocation> &locations, const TestAuthority &authority)
{
    QStringList names{Catalogue::address};
    std::ranges::transform(locations, std::back_inserter(names), nameOf);
    return authority.issue(names);
}

Catalogue::Catalogue(const TestAuthority &authority, const QList<VPNLocation> &offer, quint16 port, quint16 latePort)
    : locations(offer),
      server(identityOf(offer, authority), {.port = port}),
      lateServer(identityOf(offer, authority), {.port = latePort, .handshakeDelay = lateness})
{
    // What an entry is asked for is so many bytes.
    server.answer = [](const Request &request) {
        // A path ending in /5000 gets 5000 bytes. Text that is no number counts as 0 and gives an
        // empty body; ten million is the most.
        return TestAnswer{.body = QByteArray(std::min(request.url.section('/', -1).toInt(), 10'000'000), 'x')};
    };

    for (auto &location : locations) {
        // Nobody listens on the port for discarded messages.
        constexpr quint16 deadPort = 9;
        const auto port = location.group == late ? lateServer.port()
            : location.group == dead             ? deadPort
                                                 : server.port();
        // Ids count from 1 in the order of the offer, and order repeats them.
        const qint64 id = entries.entries.size() + 1;
        const auto name = nameOf(location);
        location.serverIds = {id};
        location.servers = {{.id = id, .hostname = name, .protocol = "http2", .port = port}};
        entries.order << id;
        entries.entries << VPNEntry{.id = id,
                                    .group = location.group,
                                    .name = name,
                                    .port = port,
                                    .addresses = {address + ':' + QString::number(port)},
                                    .location = location.city,
                                    .countryCode = location.countryCode,
                                    .flag = location.flag};
    }
    entries.v = qint64(Clock::shared().now());
}

const VPNLocation &Catalogue::location(const QString &group) const
{
    const auto known = std::ranges::find(locations, group, &VPNLocation::group);
    // An unknown group falls back to the first location, so the offer must not be empty.
    return known == locations.end() ? locations.first() : *known;
}

const VPNEntry &Catalogue::entryFor(const QString &group) const
{
    // Going through location() first turns an unknown group into a known one, for which the
    // constructor has made an entry.
    return *std::ranges::find(entries.entries, location(group).group, &VPNEntry::group);
}
