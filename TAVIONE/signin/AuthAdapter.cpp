#include "TAVIONE/signin/AuthAdapter.h"

#include "Platform/process/Program.h"
#include "Platform/values/EnumTexts.h"
#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/AuthState.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/account/DevicesAPI.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/credentials/PartnerSession.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/hosts/APIHosts.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/notifications/NotificationPermissionReporter.h"
#include "TAVIONE/bypass/BypassSettingsManager.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/restricted/AuthPreflight.h"
#include "TAVIONE/connection/restricted/RestrictedAreaBootstrap.h"
#include "TAVIONE/connection/restricted/RestrictedAreaInitController.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/notifications/HostedManager.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/signin/AccountData.h"
#include "TAVIONE/signin/SignOut.h"
#include "TAVIONE/telemetry/AnalyticsService.h"
#include "TAVIUIKit/signin/AuthErrors.h"
#include "TAVIUIKit/signin/AuthHooks.h"
#include "TAVIUIKit/signin/Doors.h"

namespace {

RestrictedAreaInitController &controller()
{
    return RestrictedAreaInitController::shared();
}

/// Finds a way to a service that doesn't answer. `raising` runs only where the person's own tunnel doesn't help, and
/// the gate allows it.
Task<bool> findWay(Task<bool> raising)
{
    if (co_await ServiceChannelGate::allowsForSession())
        co_return true;
    co_return !co_await isCancelled() && ServiceChannelGate::allows(ServiceChannelGate::Purpose::signIn)
        && co_await raising;
}

/// The client sends a sign-in only to a host that has answered, and gives up on hosts that are merely slow.
Task<bool> findSlowHost()
{
    auto &hosts = APIHosts::shared();
    const auto slow = hosts.currentWinner() ? std::nullopt : co_await hosts.findLive(12s);
    if (slow)
        hosts.setWinner(*slow);
    co_return slow.has_value();
}

void sessionWasStored(bool isNewAccount)
{
    dropInterruptedSignOut();
    if (isNewAccount)
        BypassSettingsManager::shared().startNewAccount();
}

void personCameIn(SignInWay way)
{
    ServiceChannelGate::recordAccountEstablished();
    AppLogger::auth.info("Auth: the door %s succeeded", textOf(way));
    AnalyticsService::logAuthSuccess(textOf(way));
    start(NotificationPermissionReporter::report());
}

void hookWayToService(AuthHooks &hooks)
{
    hooks.preflight = []() -> Task<bool> {
        co_return co_await AuthPreflight::prepare() != AuthPreflight::Verdict::neither;
    };
    hooks.reachabilityProbeHook = []() -> Task<bool> {
        co_return co_await AuthPreflight::waitUntilReady(5s, 1.5s) == ReachabilityVerdict::unreachable;
    };
    hooks.onServerUnreachable = [] {
        return findWay(controller().runConnect(30, true, {RestrictedRegionReason::authBootstrap}));
    };
    hooks.onServerUnreachableQuiet = []() -> Task<bool> {
        co_return co_await findSlowHost() || co_await findWay(RestrictedAreaBootstrap::raiseServiceChannel(30s));
    };
    hooks.onServerUnreachableDidFinish = [](bool hasAnswered) {
        if (hasAnswered)
            start(controller().authRetrySucceeded());
        else
            controller().authRetryFailed();
    };
    hooks.onAuthBegin = [] { controller().beginAuthPreparation(); };
    hooks.onAuthEnd = [] { controller().endAuthPreparation(); };
    hooks.onAuthProgressNote = [](const auto &note) { controller().setAuthNote(note); };
}

void hookReports(AuthHooks &hooks)
{
    hooks.onAuthTapped = [](SignInWay door) {
        AppLogger::auth.info("Auth: the door %s was pressed", textOf(door));
        AnalyticsService::logAuthTapped(textOf(door));
    };
    hooks.onAppleLinked = [] { AnalyticsService::logAuthSuccess(textOf(SignInWay::apple)); };
    hooks.onAuthFailure = [](SignInWay door, const QString &outcome, const std::optional<QString> &reason) {
        AppLogger::auth.error("Auth: the door %s ended as %s (%s)", textOf(door), outcome,
                              reason.value_or("not reported"));
        AnalyticsService::logAuthFailure(textOf(door), outcome, reason);
    };
}

bool isUnderWay(const std::optional<Task<>> &task)
{
    return task && !task->isDone();
}

/// Whether a renewal failed for a reason that may pass.
bool isPassing(const std::exception_ptr &error)
{
    if (const auto partner = errorAs<PartnerSessionError>(error))
        return partner->isPassing();
    return isAuthNetworkRetriable(error);
}

} // namespace

AuthAdapter &AuthAdapter::shared()
{
    return World::shared<AuthAdapter>();
}

AuthAdapter::AuthAdapter()
{
    auto &core = AuthState::shared();
    core.signedOutDeliberately = ServiceChannelGate::signedOutDeliberately;
    core.onUserChanged = runAccountSwitchCleanup;
    core.onSessionStored = sessionWasStored;
    core.onAuthLogin = personCameIn;
    AuthHooks::shared().legacyMigrationServices = {Program::shared().brandIdentifier};
    hookWayToService(AuthHooks::shared());
    hookReports(AuthHooks::shared());
    if (BrandInfo::isPartnerAuth() && !PartnerSession::shared().requestLoginToken)
        AppLogger::auth.error("AuthMode is partnerToken, but requestLoginToken is not set: no session can be renewed");

    observations_.push_back(observe<AuthTokenReplaced>([this] {
        // The comparison's own request may bring a token, which must not start the next one.
        if (KeychainHelper::shared().getToken() != comparedToken_)
            compareAccounts();
    }));
    observations_.push_back(observe<MergeLeftOpen>([this] { compareAccounts(); }));
    observations_.push_back(observe<AppDidBecomeActive>([this] {
        if (isTokenInQuestion())
            compareAccounts();
        learnDeviceRow();
        reopenKeyring();
    }));
    observations_.push_back(observe<PartnerSessionRenewalNeeded>([this] {
        if (BrandInfo::isPartnerAuth() && !isUnderWay(renewing_))
            renewing_ = tasks_.start(renewPartnerSession());
    }));
    // The session that a launch finds is left to the first activation, which comes only after the consent.
    observations_.push_back(observe<AuthTokenSaved>([this] {
        isTokenUnsaved_ = false;
        learnDeviceRow();
    }));
    observations_.push_back(observe<AuthTokenSaveFailed>([this] { isTokenUnsaved_ = true; }));
    observations_.push_back(observe<AccountIdentitySwitched>([this] { learnDeviceRow(); }));
}

void AuthAdapter::runAccountSwitchCleanup()
{
    forgetAccountData();
    post(AccountIdentitySwitched{});
}

void AuthAdapter::clearConfigurationCaches()
{
    SubscriptionStore::shared().clearAllForCacheReset();
    VPNLocationService::shared().forgetList();
    AppLogger::app.error("ConfigsFallback: wiped VPN caches, auth preserved");
}

/// The device's row in the list of devices is named only in the answer to a registration for push messages.
void AuthAdapter::learnDeviceRow()
{
    const AccountEpoch asked;
    if (!CurrentAccount::shared().isSignedIn() || CurrentDeviceRow::load()
        || std::exchange(registered_, asked) == asked)
        return;
    tasks_.start([this, asked]() -> Task<> {
        try {
            co_await HostedManager::registerDevice();
        } catch (const APIError &error) {
            AppLogger::auth.error("Auth: the device could not be registered: %s", error.what());
            if (registered_ == asked)
                registered_.reset();
        }
    });
}

/// A keyring may close by itself: the last token can still be read then, but the next one is not kept.
void AuthAdapter::reopenKeyring()
{
    if (CurrentAccount::shared().isSignedIn() && std::exchange(isTokenUnsaved_, false))
        tasks_.start(SharedAuthKeychain::open(Keychain::Asker::program));
}

void AuthAdapter::compareAccounts()
{
    setTokenInQuestion(true);
    comparing_.cancel();
    comparing_ = tasks_.start(reconcileIdentity(false));
}

/// The reply may itself bring the next token, which is then compared too, but only once.
Task<> AuthAdapter::reconcileIdentity(bool isRepeat)
{
    auto &keychain = KeychainHelper::shared();
    const auto token = keychain.getToken();
    const auto known = lastSignedInUser();
    const AccountEpoch asked;
    std::optional<APIUserProfile> profile;
    try {
        if (token)
            profile = co_await api::fetchProfile();
        // The old account's data is needed until the new one can be stored. Nobody has asked for this, so it must not
        // ask either.
        if (profile && known != profile->id)
            requireRoom();
    } catch (const APIError &) {
        AppLogger::auth.error("Token replaced, but profile fetch failed — identity not reconciled this time");
    } catch (const KeychainRefused &) {
        AppLogger::auth.error("Token replaced, but the keyring takes nothing — identity not reconciled this time");
        profile.reset();
    }
    if (co_await isCancelled())
        co_return;
    comparedToken_ = keychain.getToken();
    if (!profile || !asked.isCurrent() || isMerging())
        co_return;

    const bool isLatest = comparedToken_ == token;
    bool isSettled = isLatest;
    if (known != profile->id) {
        AppLogger::auth.info("Token replaced and identity changed %s → %ld — running account-switch cleanup",
                             known ? QString::number(*known) : "nil", profile->id);
        runAccountSwitchCleanup();
        AuthIdentityCache::update(*profile);
        isSettled &= storeSignedInUser(*profile);
        CurrentAccount::shared().publish();
    }
    if (isSettled) {
        setTokenInQuestion(false);
        BypassSettingsManager::shared().sendAnew();
    } else if (!isLatest && !isRepeat) {
        co_await reconcileIdentity(true);
    }
}

Task<> AuthAdapter::renewPartnerSession()
{
    const AccountEpoch asked;
    try {
        const auto token = co_await PartnerSession::shared().renewLoginToken();
        if (asked.isCurrent())
            co_await doors::withPartnerLoginToken(token);
    } catch (const std::exception &) {
        if (isPassing(std::current_exception())) {
            AppLogger::auth.error("Partner renewal: partner server unreachable — session kept");
        } else if (asked.isCurrent()) {
            AppLogger::auth.error("Partner renewal failed: %@", std::current_exception());
            post(AuthTokenExpired{});
        }
    }
}
