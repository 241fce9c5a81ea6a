#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Published.h"
#include "TAVICore/content/HomeContent.h"

/// The cards and tiles that the service has for the home screen, in the language of the interface. The last good
/// ones are kept for the next start, and stay while the service can't be reached.
class CardsManager {
public:
    static CardsManager &shared();
    CardsManager();

    /// The cards of the two carousels, each list sorted by `order`.
    Published<QList<MobileCard>> underButton;
    Published<QList<MobileCard>> aboveMap;
    Published<std::optional<MobileCarouselTiles>> tiles;
    Published<std::optional<MobileRails>> rails;

    /// Fetches the cards. Unless forced, it does nothing within a minute of a success or ten seconds of a failure.
    TaskOwner::Started<void> fetch(bool force) { return tasks_.start(load(force)); }

private:
    Task<> load(bool force);
    void show(const MobileCardCarousels &carousels);
    void apply(const MobileCardsResponse &reply);
    void scheduleEmptyRetry();
    QString railsSummary() const;

    /// When a fetch last succeeded and last failed, on the clock of uptime.
    std::optional<Seconds> lastFetch_;
    std::optional<Seconds> lastFailedFetch_;
    std::optional<Timer> emptyRetry_;
    int emptyRetryCount_ = 0;
    Observation language_;
    TaskOwner tasks_;
};
