/*
 * Turns the shared wait into the lists, texts and numbers that its card shows. The getters compute
 * their values at each read, so changed() is all that the card needs; it comes from the wait
 * itself and, while the card is on screen, from a timer.
 */
#include "TAVIUIKit/signin/AuthWaitProgressModel.h"

#include "Platform/keychain/Keychain.h"
#include "Platform/texts/Texts.h"
#include "TAVIUIKit/display/StepState.h"
#include "TAVIUIKit/signin/AuthWaitProgress.h"

static const AuthWaitProgress &progress()
{
    return AuthWaitProgress::shared();
}

AuthWaitProgressModel::AuthWaitProgressModel()
{
    // A card that fades away keeps what it showed.
    connect(&progress(), &AuthWaitProgress::changed, this, [this] {
        // reset() clears the active flag before it signals, so that signal isn't passed on.
        if (progress().state().active)
            Q_EMIT changed();
    });
}

void AuthWaitProgressModel::setOnScreen(bool isOnScreen)
{
    isOnScreen_ = isOnScreen;
    // The bar and the cancel offer depend on the time alone, so they need ticks even when the wait
    // doesn't change.
    ticks_ = isOnScreen ? Clock::shared().every(0.25s, [this] { Q_EMIT changed(); }) : Timer();
}

QStringList AuthWaitProgressModel::steps() const
{
    // The keys stand in the order of Stage, whose value is the index; a hidden bypass therefore
    // shifts nothing.
    static constexpr std::array keys{textKey("auth_wait_step_checking"), textKey("auth_wait_step_bypass"),
                                     textKey("auth_wait_step_signing_in"), textKey("auth_wait_step_preparing")};
    QStringList steps;
    for (const auto stage : progress().visibleStages())
        steps << localized(keys.at(std::size_t(stage)));
    return steps;
}

QList<int> AuthWaitProgressModel::states() const
{
    const auto &wait = progress().state();
    QList<int> states;
    for (const auto stage : progress().visibleStages()) {
        // Once a failed bypass lies behind and signingIn runs, the list reads Done, Failed,
        // Running, Waiting.
        if (stage >= wait.stage)
            states << (stage == wait.stage ? StepState::Running : StepState::Waiting);
        else
            states << (stage == AuthWaitProgress::Stage::bypass && wait.bypassFailed ? StepState::Failed
                                                                                     : StepState::Done);
    }
    return states;
}

double AuthWaitProgressModel::fraction() const
{
    return progress().fraction();
}

QString AuthWaitProgressModel::note() const
{
    // An open keychain question holds up the sign-in, so it goes before the wait's own note.
    return Keychain::shared().isAsking ? localized("auth_note_keychain") : progress().state().note;
}

bool AuthWaitProgressModel::offersCancel() const
{
    const auto &wait = progress().state();
    return wait.active && Clock::shared().uptime() - wait.startedAt >= Seconds(cancelAfter_);
}
