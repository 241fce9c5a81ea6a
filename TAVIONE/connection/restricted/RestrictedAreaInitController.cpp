/*
 * Brings up a tunnel for a caller that needs a way to the service, and keeps the phase and
 * progress that listeners read after changed(). runConnect starts a raise or joins the one that is
 * running; raise connects, polls the tunnel's status, loads the profile and ends in retryingAuth,
 * idle or failed. After a true answer the caller repeats its request and reports through
 * authRetrySucceeded or authRetryFailed. Until the phase has moved on from retryingAuth and
 * finishing, runConnect answers true without connecting.
 */
#include "TAVIONE/connection/restricted/RestrictedAreaInitController.h"

#include "Platform/tasks/Timing.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/restricted/DisplacedTunnel.h"
#include "TAVIONE/connection/restricted/RestrictedAreaBootstrap.h"
#include "TAVIONE/shell/CachedUserRole.h"

RestrictedAreaInitController &RestrictedAreaInitController::shared()
{
    return World::shared<RestrictedAreaInitController>();
}

Task<bool> RestrictedAreaInitController::runConnect(int timeoutSeconds, bool forceServiceAccount,
                                                    RestrictedRegionReason reason, std::optional<bool> silent)
{
    if (phase_ == Phase::retryingAuth || phase_ == Phase::finishing)
        co_return true;
    // The finished task stays in raising_, so isDone() tells a new start from a joined one.
    // Whoever joins has no say in the timeout, force, reason or silence.
    const bool isFirst = !raising_ || raising_->isDone();
    if (isFirst) {
        isSilent_ = silent.value_or(reason.kind == RestrictedRegionReason::subscriptionRecovery);
        isDismissed_ = false;
        // Replaces the whole state, so that the completed steps of an earlier raise don't show up
        // in this one.
        state_ = {.progress = 0.05, .statusKey = textKey("init_preparing"), .reason = reason};
        raising_ = tasks_.start(raise(timeoutSeconds, forceServiceAccount));
        setPhase(Phase::connecting);
    }
    // A copy, because another call may put a new task into raising_ while this one is still
    // waiting.
    const auto raising = *raising_;
    try {
        co_return co_await raising;
    } catch (const TaskCancelled &) {
    }
    // Only the caller that started the raise may stop it; one that joined just goes away with
    // false. Waiting for the end means that the tunnel has been put back before the caller gets
    // its answer.
    if (isFirst) {
        raising.cancel();
        co_await raising.ended();
    }
    co_return false;
}

Task<bool> RestrictedAreaInitController::raise(int ceiling, bool isForced)
{
    // Has to exist before beginConnect, which may lower a running tunnel, since bringBack() is
    // called on it when the raise comes to nothing.
    const DisplacedTunnel own;
    // With force, a connected tunnel doesn't count, as it may be the person's own and not the
    // channel. Without force it is enough, and both connecting and waiting are skipped.
    const bool wasUp = !isForced && VPNManager::shared().status.get() == VPNStatus::connected;
    const bool isUp = wasUp || (co_await beginConnect(isForced) && co_await waitForTunnel(ceiling, isForced));
    if (isUp) {
        state_.completedSteps << localized("init_step_vpn_connected");
        wasUp ? show(0.6, textKey("init_step_vpn_connected")) : show(0.62, textKey("init_loading_profiles"));
        if (isForced) {
            RestrictedAreaBootstrap::reportChannelUp();
            own.watchChannel();
        }
        co_await loadProfile();
    }
    // Comes before the look at isUp, so that a tunnel which rose just as the caller cancelled is
    // taken down too. One that was up beforehand is left alone.
    if (co_await isCancelled()) {
        AppLogger::vpn.info("RestrictedAreaInit: bring-up cancelled by the person — lowering and going quiet");
        if (!wasUp)
            co_await own.bringBack();
        setPhase(Phase::idle);
        co_return false;
    }
    if (isUp) {
        setPhase(Phase::retryingAuth);
        co_return true;
    }
    AppLogger::vpn.error("RestrictedAreaInit: VPN did not reach .connected within %lds", ceiling);
    // Nobody waits any more for the attempts that may still follow.
    if (isForced)
        co_await own.bringBack();
    fail();
    co_return false;
}

/// Makes the connect. False when the person has called it off before it could begin.
Task<bool> RestrictedAreaInitController::beginConnect(bool isForced)
{
    auto &manager = VPNManager::shared();
    // Read before the first wait. If the count differs after lowerTunnel(), the person has
    // switched off meanwhile, and no connect may follow.
    const int userOffCount = manager.userOffCount();
    if (isForced && manager.status.get() != VPNStatus::disconnected) {
        AppLogger::vpn.info("RestrictedAreaInit: forceServiceAccount — disconnecting existing user tunnel");
        co_await RestrictedAreaBootstrap::lowerTunnel();
    }
    if (co_await isCancelled() || isDismissed_ || manager.userOffCount() != userOffCount)
        co_return false;
    RestrictedAreaBootstrap::ensureBuiltInServiceSource();
    show(0.3, textKey("init_connecting_vpn"));
    try {
        co_await manager.connect(isForced ? RestrictedAreaBootstrap::channelRequest() : ConnectRequest());
    } catch (const std::exception &) {
        // An error here doesn't end the raise: later attempts may still succeed, so waitForTunnel
        // judges by the status alone.
        AppLogger::vpn.error("RestrictedAreaInit: VPN connect failed: %@", std::current_exception());
    }
    co_return true;
}

Task<bool> RestrictedAreaInitController::waitForTunnel(int ceiling, bool isForced)
{
    // The loop relies on this being a live reference, as get() is called only once.
    const auto &status = VPNManager::shared().status.get();
    bool hasMoved = !status.isDown();
    int secondsDown = 0;
    for (int second = 0; second < ceiling && co_await sleep(1s); ++second) {
        // Climbs from 0.3 and stays below the 0.6 that raise shows next: with a ceiling of 30,
        // second 15 gives 0.45 and second 29 gives 0.59. The text changes at second 10.
        show(0.3 + 0.3 * second / ceiling, second == ceiling / 3 ? textKey("init_still_connecting") : state_.statusKey);
        if (status == VPNStatus::connected)
            co_return true;
        // Ends a forced wait early after two looks in a row at a tunnel that is down. If it has
        // never moved, the first two looks are not counted: seconds 2 and 3 make the pair, so the
        // wait ends after 4 s. Without force the full ceiling is waited out.
        if (!status.isDown()) {
            hasMoved = true;
            secondsDown = 0;
        } else if ((hasMoved || second >= 2) && ++secondsDown >= 2 && isForced) {
            AppLogger::vpn.error("RestrictedAreaInit: K3 attempt ended (tunnel down) at %lds — not waiting out the "
                                 "ceiling",
                                 second + 1);
            break;
        }
    }
    co_return false;
}

Task<> RestrictedAreaInitController::loadProfile()
{
    if (!KeychainHelper::shared().getToken())
        co_return;
    // Ties the answer to the account that asked. If that has changed during the fetch, nothing is
    // stored under the new one, and the subscription isn't refreshed either.
    const AccountEpoch asked;
    try {
        const auto profile = co_await api::fetchProfile();
        if (!asked.isCurrent())
            co_return;
        CachedUserRole::store(profile.role);
        AuthIdentityCache::update(profile);
        KeychainHelper::shared().saveUserInfo(profile.id, profile.email, profile.name);
        AppLogger::vpn.info("RestrictedAreaInit: profile fetched (id=%ld, role=%s)", profile.id,
                            profile.role.value_or("nil"));
    } catch (const std::exception &) {
        AppLogger::vpn.error("RestrictedAreaInit: profile fetch failed (non-fatal): %s", std::current_exception());
    }
    // A cancellation is swallowed here so that raise reaches its own isCancelled() check, where
    // the tunnel is put back.
    try {
        co_await SubscriptionStore::shared().refreshSubscriptionFromServer();
    } catch (const TaskCancelled &) {
    }
}

Task<> RestrictedAreaInitController::authRetrySucceeded()
{
    // After a dismiss() the phase is idle, and a late success must not bring the screen back.
    if (phase_ != Phase::retryingAuth)
        co_return;
    show(1, textKey("init_almost_ready"));
    setPhase(Phase::finishing);
    // Runs on tasks_ so that the phase leaves finishing even if the caller is cancelled. leave()
    // changes nothing if a dismiss() came first.
    const auto finishing = tasks_.start([this]() -> Task<> {
        co_await sleep(0.6s);
        leave(Phase::finishing);
    });
    co_await finishing.ended();
}

void RestrictedAreaInitController::authRetryFailed()
{
    ClientEventQueue::shared().track({.event = "restricted_retry_failed",
                                      .result = isSilent_ ? "silent" : "shown",
                                      .context = {{"hasToken", KeychainHelper::shared().getToken().has_value()}}});
    fail();
}

void RestrictedAreaInitController::fail()
{
    // The failed phase is only for a person who is still watching.
    setPhase(isSilent_ || isDismissed_ ? Phase::idle : Phase::failed);
}

void RestrictedAreaInitController::beginAuthPreparation()
{
    if (phase_ != Phase::idle)
        return;
    isSilent_ = isDismissed_ = false;
    // Only the reason outlives the reset.
    state_ = {.statusKey = textKey("init_preparing_auth_message"), .reason = state_.reason};
    setPhase(Phase::preparingAuth);
}

void RestrictedAreaInitController::dismiss()
{
    // Doesn't cancel the raise. beginConnect looks at isDismissed_ before it connects, and fail()
    // then ends in idle.
    isSilent_ = false;
    isDismissed_ = true;
    setPhase(Phase::idle);
}

void RestrictedAreaInitController::setAuthNote(const std::optional<QString> &note)
{
    authNote_ = note;
    Q_EMIT changed();
}

void RestrictedAreaInitController::show(double progress, const QString &statusKey)
{
    state_.progress = progress;
    state_.statusKey = statusKey;
    Q_EMIT changed();
}

void RestrictedAreaInitController::setPhase(Phase phase)
{
    phase_ = phase;
    Q_EMIT changed();
}

void RestrictedAreaInitController::leave(Phase phase)
{
    // The guard keeps a late call harmless: endAuthPreparation() during connecting, for example,
    // leaves that phase as it is.
    if (phase_ == phase)
        setPhase(Phase::idle);
}
