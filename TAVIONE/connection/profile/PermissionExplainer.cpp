/*
 * Holds back the system's permission dialog until the person has gone through an explanation or
 * none is needed. awaitExplainer() looks for a profile, waits for install() to bring the hook, and
 * then runs one explanation that all callers waiting at the time share.
 */
#include "TAVIONE/connection/profile/PermissionExplainer.h"

#include "Platform/tasks/Timing.h"
#include "Platform/vpn/VPNClient.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/VPNManagerError.h"
#include "TAVIONE/connection/profile/WaitForTaskWithDeadline.h"

Task<std::optional<bool>> systemHasVPNProfiles()
{
    try {
        co_return !(co_await VPNClient::shared().loadAll()).isEmpty();
    } catch (const VPNError &error) {
        AppLogger::vpn.error("Could not ask the system for VPN profiles: %s", error.what());
        co_return std::nullopt;
    }
}

void PermissionExplainer::install(Hook hook)
{
    hook_ = std::move(hook);
    installed_.finish();
}

Task<bool> PermissionExplainer::awaitExplainer()
{
    if (co_await isNeedless())
        co_return true;
    if (!installed_.isDone()) {
        try {
            co_await withTimeout(5s, [this]() -> Task<> { co_await installed_; });
        } catch (const TimedOut &) {
            AppLogger::vpn.error("awaitExplainer: no host hook after 5s — refusing to raise the system dialog cold");
            co_return false;
        }
        // Asked again, because a profile may have appeared or the flag been set during the wait
        // for the hook.
        if (co_await isNeedless())
            co_return true;
    }
    if (!explaining_.state() || explaining_.isDone())
        explaining_ = tasks_.start(hook_.explain);
    ++waiters_;
    const auto waited = qScopeGuard([this] { --waiters_; });
    try {
        if (co_await waitForTaskWithDeadline(explaining_))
            co_return true;
    } catch (const VPNManagerError &) {
        co_return false;
    } catch (const TaskCancelled &) {
        // The guard hasn't run yet, so this caller is still counted: 1 means that nobody else
        // waits. With 2, the explanation stays up for the other.
        if (waiters_ == 1)
            abandon();
        throw;
    }
    AppLogger::vpn.error("awaitExplainer: explainer never resumed within 120s — refusing (orphaned continuation?)");
    abandon();
    co_return false;
}

void PermissionExplainer::abandon()
{
    explaining_ = {};
    if (hook_.abandon)
        hook_.abandon();
}

Task<bool> PermissionExplainer::isNeedless()
{
    // Only a definite yes counts; when the system can't say, the explanation is still needed. Once
    // true, the system isn't asked again.
    if (!explainerAccepted && co_await systemHasVPNProfiles() == true)
        explainerAccepted = true;
    co_return explainerAccepted;
}
