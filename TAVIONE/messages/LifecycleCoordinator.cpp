/*
 * Holds at most one screen of the service in pending_, from the moment it is due until dismiss()
 * or an account change clears it. An evaluation asks for the id of the due screen, then for the
 * definitions of the screens, and present() publishes the match and starts a task that
 * acknowledges it. The flag isEvaluating_ and the pending screen keep evaluations from
 * overlapping, and dismissed_ keeps a run of continued dismissals from showing the same screen
 * twice.
 */
#include "TAVIONE/messages/LifecycleCoordinator.h"

#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/api/Requests.h"
#include "TAVICore/content/ContentAPI.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/messages/NoticeGroup.h"
#include "TAVIONE/shell/DeliverWithRetry.h"

static constexpr auto acknowledgeAttempts = 3;

static QMap<QString, QString> textsOf(const QJsonObject &params)
{
    QMap<QString, QString> texts;
    for (auto param = params.begin(); param != params.end(); ++param) {
        // A null parameter is left out, so its place in a text counts as having no value. Other
        // values that aren't strings go in as JSON.
        if (!param->isNull())
            texts[param.key()] = param->isString() ? param->toString() : QString::fromUtf8(printJson(*param));
    }
    return texts;
}

LifecycleCoordinator::LifecycleCoordinator()
{
    // Forgetting a screen this way records neither an event nor a dismissal.
    const auto forget = [this] { pending_ = std::nullopt; };
    signOut_ = observe<UserDidLogout>(forget);
    accountSwitch_ = observe<AccountIdentitySwitched>(forget);
}

LifecycleCoordinator &LifecycleCoordinator::shared()
{
    return World::shared<LifecycleCoordinator>();
}

Task<> LifecycleCoordinator::evaluateOnOpen()
{
    // A pending screen or a running evaluation belongs to a round already under way, whose
    // dismissals must stay remembered.
    if (!pending_.get() && !isEvaluating_)
        dismissed_.clear();
    co_await evaluate();
}

Task<> LifecycleCoordinator::evaluate()
{
    if (pending_.get() || isEvaluating_ || !APIClient::shared().hasAuthToken())
        co_return;
    isEvaluating_ = true;
    // Resets the flag on the early returns and on exceptions too; a flag left set would block
    // later evaluations.
    const auto done = qScopeGuard([this] { isEvaluating_ = false; });
    const auto language = LocalizationManager::shared().apiLanguageCode();
    // Taken before the first request, so that a screen asked for under one account isn't presented
    // after a change to another.
    const AccountEpoch asked;
    try {
        const auto next = co_await api::fetchLifecycleNext("app_open", language);
        const auto id = next.screenId.value_or("");
        // The gate comes last because it logs: nothing is reported as suppressed when no screen
        // was due or the person has dismissed it already.
        if (id.isEmpty() || dismissed_.contains(id) || !passesNoticeGate(NoticeGroup::lifecycle))
            co_return;
        const auto screens = (co_await api::fetchLifecycleScreens(language)).screens;
        if (!screens.contains(id))
            AppLogger::app.error("Lifecycle screen %s is due, but the service doesn't have it", id);
        else if (asked.isCurrent())
            present({.id = id, .screen = screens[id], .params = textsOf(next.params), .ackKey = next.ackKey});
    } catch (const APIError &error) {
        AppLogger::app.info("No lifecycle screen: %s", error.what());
    }
}

void LifecycleCoordinator::present(const LifecyclePresentation &presentation)
{
    pending_ = presentation;
    shownAt_ = Clock::shared().uptime();
    if (!presentation.ackKey)
        return;
    // The key and the epoch are captured by value because the task runs on after this call, when
    // the presentation may be gone.
    const auto acknowledge = [key = *presentation.ackKey, shownTo = AccountEpoch()]() -> Task<> {
        if (shownTo.isCurrent())
            (co_await api::markLifecycleScreenShown(key)).expectSuccess();
    };
    tasks_.start(deliverWithRetry("lifecycle screen " + presentation.id, acknowledgeAttempts, acknowledge));
}

void LifecycleCoordinator::dismiss(bool continues, const QString &reason)
{
    if (!pending_.get())
        return;
    const auto id = pending_.get()->id;
    ClientEventQueue::shared().track({.event = "lifecycle_screen_dismissed",
                                      .reason = reason,
                                      .detail = id,
                                      .context = {{"seconds", qint64((Clock::shared().uptime() - shownAt_) / 1s)}}});
    // Both steps must come before evaluate(), which returns at once while a screen is pending and
    // skips only the ids in dismissed_.
    dismissed_ << id;
    pending_ = std::nullopt;
    if (continues)
        tasks_.start(evaluate());
}
