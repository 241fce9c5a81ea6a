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
        /// The image is null until the icon has been loaded.
        QImage image;
        bool isLoading = false;
        /// When the last load failed, on the clock of uptime.
        std::optional<Seconds> failedAt;
    };

    static SiteIconStore &shared();

    State state(const SiteIconSource &source) const { return states_.value(source.key()); }
    /// Loads the icon unless it is there or on its way. After a failure, an icon of the catalogue is tried again once
    /// a minute has passed; that of an own domain is not.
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
