#pragma once

#include "Platform/time/Clock.h"

// What tunnel, application and widget tell each other in the shared defaults about the node that is, or is to be,
// raised. Moments are seconds since 1970, and 0 where there is none.

/// A configuration that the service has assigned, waiting for the next start.
struct PendingAssignment {
    QString config;
    /// Who stored it: "poll", "evacuation".
    std::optional<QString> source;
    double at = 0;
    /// The starts that were tried on it.
    int failures = 0;

    static std::optional<PendingAssignment> stored();
    static void store(const QString &config, const QString &source);
    /// Gives the new number of failures.
    static int countAttempt();
    /// False when there was none.
    static bool drop();
    /// Spares one that has taken the place of this configuration meanwhile.
    static bool dropIf(const QString &config);

    /// Whether it was tried too often, or is too old, by the service's policy.
    bool isSpent() const;
};

/// The node that the tunnel was last raised on. Texts are empty while they are unknown.
struct AppliedNode {
    static QString host();
    /// An empty one is removed.
    static void setHost(const QString &host);
    static std::optional<int> port();
    static void setPort(std::optional<int> port);
    /// Its location, or its host until the location is known.
    static QString group();
    static void setGroup(const QString &group);
    /// See configHash().
    static QString hash();
    static void setHash(const QString &hash);
    static void clear();
};

/// The locations of nodes, by their hosts in lower case; both sides add what they learn.
struct HostGroupMap {
    static QMap<QString, QString> stored();
    static void merge(const QMap<QString, QString> &groups);
};
/// The location of a host in whatever letter case, or else the host itself.
QString mappedGroup(const QString &host);

/// The source that the person last connected by, when it was not their account's own: the address of an imported list,
/// or a link. What tells the account another node leaves such a tunnel alone.
struct ImportedSource {
    static std::optional<QString> stored();
    static void note(const std::optional<QString> &source);
};

/// The version of the list of locations, as the service named it last; empty when it named none.
struct ServerLocationsVersion {
    static QString stored();
    static void remember(const QString &version);
};

/// The tunnel's word that it falls on purpose, to be raised again on another node.
struct PlannedTeardown {
    static void mark();
    /// A mark from before the machine's start is none.
    static bool isYoungerThan(Seconds limit);
    static void clear();
};

/// The word of application and widget whether a tunnel that falls is raised again.
struct OnDemandArmed {
    static std::optional<bool> stored();
    static void note(bool armed);
};

/// How the application's switch "Reconnect when the connection drops" stands, for the widget.
struct ReconnectSwitch {
    static bool isOn();
    static void note(bool isOn);
};

/// The marks of a session on the service channel.
struct ServiceChannelMarks {
    bool active = false;
    double activatedAt = 0;
    /// Empty when there is none.
    QString sessionId;

    static ServiceChannelMarks stored();
    /// Stores what `change` makes of them; no other process writes in between.
    static void update(const std::function<void(ServiceChannelMarks &)> &change);
    static void clear();
    static QString newSessionId();

    bool operator==(const ServiceChannelMarks &) const = default;
};
