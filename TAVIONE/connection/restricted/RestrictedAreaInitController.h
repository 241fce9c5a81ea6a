#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "TAVIUIKit/signin/RestrictedRegionState.h"

#include <QObject>

/// Raises the service channel for a sign-in, a setup or a repair, and says how far that has come. The caller then
/// repeats its request through the channel, and tells how that went.
class RestrictedAreaInitController : public QObject {
    Q_OBJECT

public:
    enum class Phase { idle, preparingAuth, connecting, retryingAuth, finishing, failed };

    static RestrictedAreaInitController &shared();

    Phase phase() const { return phase_; }
    const RestrictedRegionState &state() const { return state_; }
    /// Whether a failure of the current start is kept from the person.
    bool isSilent() const { return isSilent_; }
    bool userDismissedThisCycle() const { return isDismissed_; }
    /// What the sign-in last said of its progress.
    const std::optional<QString> &authNote() const { return authNote_; }
    void setAuthNote(const std::optional<QString> &note);

    /// Raises the service channel, or without force makes an ordinary connect. True when the tunnel is up; never
    /// throws. A second caller gets the first one's answer; when the first is cancelled, the tunnel is lowered. Unless
    /// `silent` says otherwise, only the recovery of a subscription is silent.
    Task<bool> runConnect(int timeoutSeconds, bool forceServiceAccount, RestrictedRegionReason reason,
                          std::optional<bool> silent = {});
    Task<> authRetrySucceeded();
    void authRetryFailed();

    /// Enters the preparing phase, if idle, for a sign-in that may come to need the channel.
    void beginAuthPreparation();
    void endAuthPreparation() { leave(Phase::preparingAuth); }
    /// Leaves the failed phase, for a caller that shows the failure in its own way.
    void clearFailure() { leave(Phase::failed); }
    /// Shows nothing more of the current start, because the person has cancelled or signed out.
    void dismiss();

Q_SIGNALS:
    void changed();

private:
    Task<bool> raise(int ceiling, bool isForced);
    Task<bool> beginConnect(bool isForced);
    Task<bool> waitForTunnel(int ceiling, bool isForced);
    Task<> loadProfile();
    void show(double progress, const QString &statusKey);
    void setPhase(Phase phase);
    void leave(Phase phase);
    void fail();

    Phase phase_ = Phase::idle;
    RestrictedRegionState state_;
    bool isSilent_ = false;
    bool isDismissed_ = false;
    std::optional<QString> authNote_;
    std::optional<Task<bool>> raising_;
    TaskOwner tasks_;
};
