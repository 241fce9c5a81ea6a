/*
 * Holds the state of the one wait that the sign-in shows, and emits changed() whenever a method
 * has altered it. begin() and advance() call each other, but begin() hands over only while a wait
 * is active and advance() only while none is, so they can't go round in circles.
 */
#include "TAVIUIKit/signin/AuthWaitProgress.h"

#include "Platform/world/World.h"

AuthWaitProgress &AuthWaitProgress::shared()
{
    return World::shared<AuthWaitProgress>();
}

QList<AuthWaitProgress::Stage> AuthWaitProgress::visibleStages() const
{
    QList stages{Stage::checking, Stage::bypass, Stage::signingIn, Stage::preparing};
    if (!state_.usedBypass)
        stages.removeOne(Stage::bypass);
    return stages;
}

double AuthWaitProgress::fraction() const
{
    const auto stages = visibleStages();
    // The creep nears 0.85 but never fills the stage. Ten seconds into signingIn without a bypass
    // it is about 0.54, which gives (1 + 0.54) / 3, or 0.51.
    const double creep = 0.85 * (1 - std::exp(-(Clock::shared().uptime() - state_.stageStartedAt) / 10s));
    return (stages.indexOf(state_.stage) + creep) / stages.size();
}

void AuthWaitProgress::begin(Stage stage)
{
    if (state_.active && (state_.stage != Stage::preparing || stage == Stage::preparing))
        return advance(stage);
    const auto now = Clock::shared().uptime();
    // The note and the failed bypass of the old wait are dropped here, while busy is carried over.
    state_ = {.active = true,
              .busy = state_.busy,
              .stage = stage,
              .usedBypass = stage == Stage::bypass,
              .startedAt = now,
              .stageStartedAt = now};
    Q_EMIT changed();
}

void AuthWaitProgress::advance(Stage stage)
{
    if (!state_.active)
        return begin(stage);
    // The exchange marks the bypass as tried, so only the first call can lead back from signingIn.
    const bool isFirstBypass = stage == Stage::bypass && !std::exchange(state_.usedBypass, true);
    if (stage > state_.stage || (isFirstBypass && state_.stage == Stage::signingIn)) {
        state_.stage = stage;
        state_.stageStartedAt = Clock::shared().uptime();
    }
    Q_EMIT changed();
}

void AuthWaitProgress::reset()
{
    state_ = {.startedAt = state_.startedAt, .stageStartedAt = state_.stageStartedAt};
    Q_EMIT changed();
}

void AuthWaitProgress::setBypassFailed(bool failed)
{
    state_.bypassFailed = failed && state_.usedBypass;
    Q_EMIT changed();
}

void AuthWaitProgress::setNote(const QString &note)
{
    state_.note = note;
    Q_EMIT changed();
}

void AuthWaitProgress::setBusy(bool busy)
{
    state_.busy = busy;
    Q_EMIT changed();
}

Task<> AuthWaitProgress::runTracked(Task<> operation)
{
    reset();
    begin(Stage::checking);
    // If the wait was reset within that second, it is no longer active and stays hidden.
    const Timer timer = Clock::shared().after(1s, [this] { setBusy(state_.active); });
    co_await operation;
    setBusy(false);
}
