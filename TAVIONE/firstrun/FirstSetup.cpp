#include "TAVIONE/firstrun/FirstSetup.h"

#include "Platform/tasks/Timing.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/account/SilentSignIn.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/events/AnomalyReporter.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/ConfigCache.h"
#include "TAVIONE/connection/config/ProtectedSource.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/restricted/RestrictedAreaInitController.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/network/EndpointResolver.h"
#include "TAVIONE/signin/AuthAdapter.h"
#include "TAVIONE/signin/DeviceSignIn.h"

namespace {

bool isSignedIn()
{
    return CurrentAccount::shared().isSignedIn();
}

/// Makes the source of the service's configurations. The gate leaves it empty for a returning person.
void makeProtectedSource()
{
    auto &store = SubscriptionStore::shared();
    if (!ServiceAccount::exists() || store.getProtectedSubscription())
        return;
    auto source = store.addSubscription(builtInServiceChannelConfig(), "TAVI VPN", true, true);
    if (ServiceChannelGate::allows(ServiceChannelGate::Purpose::registration))
        source.configStrings = {source.url};
    store.updateSubscription(source);
}

/// Whether the service hands out a configuration directly, or has done so.
Task<bool> loadProfiles()
{
    auto &store = SubscriptionStore::shared();
    if (hasStoredEntriesBlock() && store.getProtectedSubscription()) {
        AppLogger::subscription.info("MacInitSetup: entries block ready — no direct /vpn/config");
        co_return true;
    }
    if (!co_await fetchProtectedSource())
        co_return hasStoredEntriesBlock();
    const auto configs = store.getProtectedSubscription().value_or(StoredSubscription()).configStrings;
    if (const auto link = std::ranges::find_if(configs, isPersonalConfig); link != configs.end())
        ConfigCache::write(*link);
    co_return true;
}

Task<bool> raiseChannel()
{
    // For an account, the gate refuses the setup's own purpose.
    if (isSignedIn())
        co_return co_await AuthAdapter::raiseServiceChannelForSignIn();
    co_return ServiceChannelGate::allows(ServiceChannelGate::Purpose::restrictedAreaInit)
        && co_await RestrictedAreaInitController::shared().runConnect(30, true,
                                                                      {RestrictedRegionReason::authBootstrap});
}

} // namespace

FirstSetup &FirstSetup::shared()
{
    return World::shared<FirstSetup>();
}

FirstSetup::FirstSetup()
{
    connect(&MacWindowManager::shared(), &MacWindowManager::windowClosed, this, [this](MacWindowManager::Kind kind) {
        if (kind == MacWindowManager::InitSetup)
            cancel();
    });
}

void FirstSetup::run()
{
    if (run_ && !run_->isDone() && !isCancelled_)
        return;
    isCancelled_ = false;
    progress_ = Progress{.status = textKey("init_creating_profile")};
    run_ = tasks_.start(runSetup(std::exchange(run_, {})));
}

void FirstSetup::cancel()
{
    if (!run_ || run_->isDone() || std::exchange(isCancelled_, true))
        return;
    run_->cancel();
    if (progress->phase != Phase::restrictedArea)
        return;
    if (auto &vpn = VPNManager::shared(); vpn.isOnServiceChannel())
        vpn.disconnect(true);
    RestrictedAreaInitController::shared().dismiss();
}

Task<> FirstSetup::runSetup(std::optional<Task<>> cancelled)
{
    if (cancelled)
        co_await std::exchange(cancelled, {})->ended();
    makeProtectedSource();
    appendStep(textKey("init_step_profile_created"));
    show(Phase::running, textKey("init_checking"));
    bool isLoaded = (isSignedIn() || co_await signIn(5s)) && co_await loadProfiles();
    if (!isLoaded && !FirstRunCoordinator::needsDoors() && !co_await isCancelled())
        isLoaded = co_await connectThroughServiceChannel();
    if (co_await isCancelled())
        co_return;

    if (isLoaded) {
        appendStep(textKey("init_step_profiles_loaded"));
        show(Phase::done);
        if (co_await sleep(1.5s))
            FirstRunCoordinator::shared().finish();
    } else if (FirstRunCoordinator::needsDoors()) {
        FirstRunCoordinator::shared().askForSignIn(false);
    } else {
        show(Phase::needsVPN);
    }
}

Task<bool> FirstSetup::connectThroughServiceChannel()
{
    auto &controller = RestrictedAreaInitController::shared();
    const bool wasSignedIn = isSignedIn();
    show(Phase::restrictedArea, textKey("init_connecting_vpn"));
    auto patience =
        Clock::shared().after(11s, [this] { show(Phase::restrictedArea, textKey("init_still_connecting")); });
    if (!co_await raiseChannel()) {
        AppLogger::vpn.info("MacInitSetup: the service channel did not come up");
        controller.clearFailure();
        co_return false;
    }
    patience.stop();
    // A tunnel that has just come up needs a moment.
    if (!co_await sleep(2s))
        co_return false;
    if (!wasSignedIn) {
        show(Phase::restrictedArea, textKey("init_registering"));
        if (!co_await signIn({})) {
            controller.authRetryFailed();
            controller.clearFailure();
            co_return false;
        }
    }
    co_await EndpointResolver::shared().refreshDynamicEndpoints();
    co_await controller.authRetrySucceeded();
    appendStep(textKey("init_step_vpn_connected"));
    co_return true;
}

Task<bool> FirstSetup::signIn(std::optional<Seconds> limit)
{
    // A tunnel that comes up may have registered the device already.
    if (const auto way = FirstRunCoordinator::wayIn(); way == FirstRunCoordinator::WayIn::silent) {
        co_await DeviceSignIn::shared().attempt({.platform = "macos_app", .limit = limit});
    } else if (way == FirstRunCoordinator::WayIn::signedOutByChoice) {
        AppLogger::auth.info("MacInitSetup: this person signed out on purpose — not registering");
        AnomalyReporter::report("silent_auth_refused_after_signout", {{"path", "mac_init_setup"}});
    }
    if (isSignedIn())
        appendStep(textKey("init_step_auth_ok"));
    co_return isSignedIn();
}

void FirstSetup::show(Phase phase, const QString &status)
{
    progress_ = Progress{phase, status, progress->steps};
}

void FirstSetup::appendStep(const QString &step)
{
    progress_ = Progress{progress->phase, progress->status, progress->steps + QStringList(step)};
}
