#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "TAVIONE/bypass/SiteIconSource.h"

#include <QImage>

/// The icons beside the sites that go past the tunnel: loaded when one is first shown, and kept in memory and in the
/// cache folder. Failures are remembered only until the program ends.
class SiteIconStore : public QObject {
    Q_OBJECT

public:
    struct State {
        /// Null while none is known.
        QImage image;
        bool isLoading = false;
        /// On the clock of uptime.
        std::optional<Seconds> failedAt;
    };

    static SiteIconStore &shared();

    State state(const SiteIconSource &source) const { return states_.value(source.key()); }
    /// Cheap to repeat. A failed icon of the catalogue is tried again after a minute, one of an own domain is not.
    void request(const SiteIconSource &source);
    /// Forgets the icons of own domains, which tell what the person has typed, and drops their loads.
    void purgeUserIcons();

Q_SIGNALS:
    void changed();

private:
    Task<> load(SiteIconSource source);

    QHash<QString, State> states_;
    TaskOwner catalogueLoads_;
    TaskOwner ownLoads_;
};
