#pragma once

#include "Platform/testing/TestServer.h"
#include "TAVICore/catalogue/VPNEntriesBlock.h"
#include "TAVICore/catalogue/VPNLocation.h"

/// The locations on offer, and the entries that serve them. The entries lead to this machine, where they answer
/// probes as entries do: one late, one not at all, and the others at once.
class Catalogue {
public:
    /// Where all nodes listen.
    static inline const QString address = "127.0.0.1";

    // The locations with the odd entries.
    static constexpr auto late = "fi-hel";
    static constexpr auto dead = "pl-waw";
    /// Beyond the limit of a probe, but within its grace.
    static constexpr Seconds lateness = 2.7s;

    /// A port of 0 takes a free one.
    Catalogue(const TestAuthority &authority, const QList<VPNLocation> &offer, quint16 port, quint16 latePort);

    QList<VPNLocation> locations;
    /// Without credentials: each person has others.
    VPNEntriesBlock entries;

    /// The one that serves who has chosen this group: the first one when nobody knows it.
    const VPNEntry &entryFor(const QString &group) const;
    const VPNLocation &location(const QString &group) const;

    // Behind the entries.
    TestServer server;
    TestServer lateServer;
};
