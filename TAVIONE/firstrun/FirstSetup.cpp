/*
 * Runs the setup of a fresh installation as a cancellable task: it makes sure of a protected
 * source, signs the device in and loads the configurations. If that doesn't succeed and the gate
 * allows it, the service channel is raised and the load is tried once more. The run then ends with
 * a finished setup, a call for sign-in, a wait for the person's own tunnel, or a handover to the
 * first connect. The steps share progress_, which is what the window shows, and run_, through
 * which a new run waits for a cancelled one.
 */
#include "TAVIONE/firstrun/FirstSetup.h"

#include "Platform/tasks/Timing.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/account/SilentSignIn.h"
#include "TAVICore/brand/BrandNames.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/events/AnomalyReporter.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/ConfigCache.h"
#include "TAVIONE/connection/config/ProtectedSource.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/restricted/RestrictedAreaBootstrap.h"
#include "TAVIONE/connection/restricted/RestrictedAreaInitController.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/network/EndpointResolver.h"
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
    // An existing protected source is kept, so a retry adds no second one.
    if (!ServiceAccount::exists() || store.getProtectedSubscription())
        return;
    auto source = store.addSubscription(builtInServiceChannelConfig(), brandTitle(), true, true);
    if (ServiceChannelGate::allows(ServiceChannelGate::Purpose::registration))
        source.configStrings = {source.url};
    // The list was changed on a local value, so it has to be handed back to the store.
    store.updateSubscription(source);
}

/// Null when the service hands out a configuration, or has done so; otherwise why it doesn't.
Task<std::exception_ptr> loadProfiles()
{
    auto &store = SubscriptionStore::shared();
    // Both are needed to spare the fetch. With a block but no source, the fetch below is made, and
    // its failure is forgiven because of the block.
    if (hasStoredEntriesBlock() && store.getProtectedSubscription()) {
        AppLogger::subscription.info("MacInitSetup: entries block ready — no direct /vpn/config");
        co_return nullptr;
    }
    if (const auto failure = co_await fetchProtectedSource())
        co_return hasStoredEntriesBlock() ? nullptr : failure;
    const auto configs = store.getProtectedSubscription().value_or(StoredSubscription()).configStrings;
    // With no source stored, the list is empty and nothing is cached; a list without a personal
    // configuration isn't a failure either.
    if (const auto link = std::ranges::find_if(configs, isPersonalConfig); link != configs.end())
        ConfigCache::write(*link);
    co_return nullptr;
}

bool hasOwnTunnel()
{
    const auto &vpn = VPNManager::shared();
    return isSignedIn() && vpn.effectiveStatus.get() == VPNStatus::connected && !vpn.isOnServiceChannel();
}

/// Finds a way to the service, or raises the person's own tunnel, which is all that the setup is for.
Task<bool> findWay()
{
    using enum ServiceChannelGate::Purpose;
    // A session that the gate lets through, or the person's own tunnel, needs no connect.
    // Otherwise the tests below run in order, so a cancelled run starts none.
    if (isSignedIn() && (co_await ServiceChannelGate::allowsForSession() || hasOwnTunnel()))
        co_return true;
    // For an account, the gate refuses the setup's own purpose.
    co_return !co_await isCancelled() && ServiceChannelGate::allows(isSignedIn() ? signIn : restrictedAreaInit)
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
    // MacInitSetupModel::cancel() only closes the window and relies on this to stop the run.
    connect(&MacWindowManager::shared(), &MacWindowManager::windowClosed, this, [this](MacWindowManager::Kind kind) {
        if (kind == MacWindowManager::InitSetup)
            cancel();
    });
    // It may come up by the person's press, or by that of the widget.
    tunnel_ = VPNManager::shared().effectiveStatus.observe([this](const VPNStatus &) {
        // In needsVPN the last run has ended, so a tunnel that comes up now completes the setup
        // without another fetch. Once complete() has shown `done`, later changes of the status no
        // longer pass this test.
        if (progress->phase == Phase::needsVPN && hasOwnTunnel()
            && MacWindowManager::shared().window(MacWindowManager::InitSetup))
            run_ = tasks_.start(complete(textKey("init_step_vpn_connected")));
    });
}

void FirstSetup::run()
{
    // A cancelled run that is still winding down doesn't block a new one.
    if (run_ && !run_->isDone() && !isCancelled_)
        return;
    isCancelled_ = false;
    progress_ = Progress{.status = textKey("init_creating_profile")};
    // The old task moves into the new run, which waits for its end before taking a step of its
    // own.
    run_ = tasks_.start(runSetup(std::exchange(run_, {})));
}

void FirstSetup::cancel()
{
    // The exchange comes last, so the flag is set only while a run is under way, and a second call
    // stops here.
    if (!run_ || run_->isDone() || std::exchange(isCancelled_, true))
        return;
    run_->cancel();
    // The phase stays restrictedArea from the start of the channel's connect through the second
    // load, so in the other phases there is no channel of this run to take down.
    if (progress->phase != Phase::restrictedArea)
        return;
    // Only the service channel is disconnected; a tunnel of the person's own stays up.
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
    // This attempt is limited to 5 seconds; the one made through the channel has no limit.
    const bool hasSession = isSignedIn() || co_await signIn(5s);
    // A null failure alone doesn't mean success: without a session nothing was fetched. That is
    // why isLoaded is kept apart from it.
    auto failure = hasSession ? co_await loadProfiles() : nullptr;
    bool isLoaded = hasSession && !failure;
    if (!isLoaded && ServiceChannelGate::mayChange(failure) && !FirstRunCoordinator::needsDoors()
        && !co_await isCancelled() && co_await connectThroughServiceChannel()) {
        // Any other failure may be due to the person's own tunnel, which is about to take the channel's place.
        failure = co_await loadProfiles();
        isLoaded = ServiceChannelGate::mayChange(failure);
    }
    // A cancelled run leaves before the choice below, so it neither finishes the first run nor
    // asks for a sign-in.
    if (co_await isCancelled())
        co_return;

    if (isLoaded)
        co_await complete(textKey("init_step_profiles_loaded"));
    else if (FirstRunCoordinator::needsDoors())
        FirstRunCoordinator::shared().askForSignIn(false);
    else if (ServiceChannelGate::mayChange(failure))
        show(Phase::needsVPN);
    else
        co_await leaveToFirstConnect();
}

/// For a service that refuses a configuration: the first connect tells the person why.
Task<> FirstSetup::leaveToFirstConnect()
{
    // The lowering is awaited, so the channel is dealt with before finish() is called.
    if (VPNManager::shared().isOnServiceChannel())
        co_await RestrictedAreaBootstrap::lowerTunnel();
    FirstRunCoordinator::shared().finish();
}

// The step is taken by value, since the caller's temporary may be gone by the time the body runs.
Task<> FirstSetup::complete(QString step)
{
    appendStep(step);
    show(Phase::done);
    if (co_await sleep(1.5s))
        FirstRunCoordinator::shared().finish();
}

Task<bool> FirstSetup::connectThroughServiceChannel()
{
    auto &controller = RestrictedAreaInitController::shared();
    // Noted before the connect, during which the device may get registered. signIn() is then still
    // called, and finds the session.
    const bool wasSignedIn = isSignedIn();
    show(Phase::restrictedArea, textKey("init_connecting_vpn"));
    auto patience =
        Clock::shared().after(11s, [this] { show(Phase::restrictedArea, textKey("init_still_connecting")); });
    if (!co_await findWay()) {
        AppLogger::vpn.info("MacInitSetup: the service channel did not come up");
        controller.clearFailure();
        co_return false;
    }
    // Stopped before the status moves on; firing late, it would put "still connecting" over
    // "registering".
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
    // Done before returning, so that the caller's second load comes after the refresh.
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
    // The account is asked, not the attempt, so a session that came about in another way counts
    // too.
    if (isSignedIn())
        appendStep(textKey("init_step_auth_ok"));
    co_return isSignedIn();
}

void FirstSetup::show(Phase phase, const QString &status)
{
    // The steps are carried over, while a status that is left out becomes empty.
    progress_ = Progress{phase, status, progress->steps};
}

void FirstSetup::appendStep(const QString &step)
{
    progress_ = Progress{progress->phase, progress->status, progress->steps + QStringList(step)};
}
