/*
 * Turns the account marker, the keychain's identity, the session and the stored configuration into
 * a yes or no with a reason. allows and allowsConfigLost each run a decision function and pass its
 * result through record, which sends the event. allowsForSession tries the personal tunnel first;
 * when that fails, it stores a time that opens allows to sign-in and repair for two minutes, so it
 * has to run before allows. Sign-out is kept twice, in the defaults and as a marker file.
 */
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "Platform/http/URLError.h"
#include "Platform/tasks/Timing.h"
#include "Platform/values/EnumTexts.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/reachability/ReachabilityProbe.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/restricted/AuthPreflight.h"

namespace {

using Purpose = ServiceChannelGate::Purpose;

constexpr auto exhaustedKey = "serviceChannel.personalExhaustedAt";
constexpr auto passedSignInKey = "hasShownAppleSignInGate";
constexpr auto signedOutKey = "tavi.signedOutDeliberately";
constexpr auto raisesKey = "serviceChannel.configLostRaises";

// These files lie outside of the app group, so that they outlive a reset of it and of the defaults.
QString accountMarker()
{
    return Files::shared().library() + "/tavi-account-established.marker";
}

QString signedOutMarker()
{
    return Files::shared().library() + "/tavi-signed-out.marker";
}

// The file is empty, as only its existence is ever read. False when either the folder or the file
// can't be made.
bool createMarker(const QString &path)
{
    return Files::makeFolder(Files::shared().library()) && Files::replace(path, {});
}

struct Decision {
    bool isAllowed;
    const char *reason;
};

bool record(Purpose purpose, Decision decision)
{
    // The same event goes out for a yes and for a no; only its state tells them apart.
    ClientEventQueue::shared().track({.event = "k3_suppressed_returning_user",
                                      .reason = decision.reason,
                                      .state = decision.isAllowed ? "allow" : "deny",
                                      .detail = textOf(purpose)});
    if (!decision.isAllowed)
        AppLogger::vpn.error("Service channel refused for %s: %s", textOf(purpose), decision.reason);
    return decision.isAllowed;
}

bool hasSession()
{
    return KeychainHelper::shared().getToken().has_value();
}

bool isTunnelUp()
{
    // With a profile at hand, the tunnel's own status decides and not the one the manager shows.
    const auto &manager = VPNManager::shared();
    return manager.profile().current() ? manager.profile().tunnelStatus() == TunnelStatus::connected
                                       : manager.status.get() == VPNStatus::connected;
}

bool isWithin(Seconds period, double moment)
{
    // An age that can't be told is taken as the full period, and so as over: 120 < 120 is false,
    // while 119 s would still be within.
    return Clock::shared().ageOf(moment).value_or(period) < period;
}

/// Gives the refusal that comes before all others, if there is one. Behind a locked keychain, a returning person would
/// look like a new one.
std::optional<Decision> generalRefusal(bool isClosedToAccounts)
{
    if (!BrandConfig::current().serviceChannelEnabled || !ServiceAccount::exists())
        return Decision{false, "brand-no-service-channel"};
    // Closes the channel to purposes that don't come from a person at sign-in or repair. A lost
    // configuration passes false here, since that case requires an account.
    if (isClosedToAccounts && QFileInfo::exists(accountMarker()))
        return Decision{false, "account_on_record"};
    if (SharedAuthKeychain::identityBeforeThisLaunch() == SharedAuthKeychain::DeviceIdentity::unknown)
        return Decision{false, "identity_unreadable"};
    if (SharedAuthKeychain::isDeviceIdProvisional())
        return Decision{false, "device_id_provisional"};
    return {};
}

Decision decide(Purpose purpose)
{
    // The two purposes with a person waiting. They are let through without a session, or with one
    // for 120 s after the personal tunnel failed: a failure 90 s ago allows, one 130 s ago ends in
    // has_session.
    const bool isForPerson = purpose == Purpose::signIn || purpose == Purpose::repairButton;
    if (const auto refusal = generalRefusal(!isForPerson))
        return *refusal;
    const auto &defaults = Defaults::standard();
    if (isForPerson && !hasSession())
        return {true, "human_stuck_with_account"};
    if (isForPerson && isWithin(120s, defaults.get(exhaustedKey, 0.0)))
        return {true, "session_personal_exhausted"};
    // Other purposes are refused only when setup is complete and there is a session; if either is
    // lacking, they fall through to the yes below.
    if (isForPerson || (defaults.get("hasCompletedMacInitSetup", false) && hasSession()))
        return {false, "has_session"};
    return {true, "no_account_yet"};
}

/// Takes one of the raises for a lost configuration: three a day, a quarter of an hour apart. False when none is left.
bool takeConfigLostRaise()
{
    auto raises = Defaults::standard().get(raisesKey, QVariantList());
    // Drops the raises that are a day old or more, so the stored list stays at three entries at
    // most.
    raises.removeIf([](const QVariant &at) { return !isWithin(24h, at.toDouble()); });
    // After raises at 0:00, 0:15 and 0:30, the next is possible at 24:00, when the first one drops
    // out. One at 0:10 would have been refused as too close. A refusal stores nothing and so
    // doesn't prolong the wait.
    if (raises.size() >= 3
        || std::ranges::any_of(raises, [](const auto &at) { return isWithin(15min, at.toDouble()); }))
        return false;
    Defaults::standard().set(raisesKey, raises << Clock::shared().now());
    return true;
}

Decision decideConfigLost(std::exception_ptr error)
{
    if (const auto refusal = generalRefusal(false))
        return *refusal;
    if (!hasSession())
        return {false, "config_lost_no_session"};
    // A configuration on record means that it is there but can't be read just now, which is not a
    // loss.
    if (SubscriptionStore::shared().hasPersonalConfigOnRecord())
        return {false, "config_lost_storage_unreadable"};
    if (storedPersonalConfig())
        return {false, "config_lost_has_personal"};
    if (isTunnelUp())
        return {false, "config_lost_vpn_up"};
    if (!ServiceChannelGate::mayChange(error))
        return {false, "config_lost_not_unreachable"};
    // Unwraps the network error, so that classify judges the cause and not the APIError around it.
    if (const auto wrapper = errorAs<APIError>(error); wrapper && wrapper->underlyingURLError())
        error = std::make_exception_ptr(*wrapper->underlyingURLError());
    if (ReachabilityProbe::classify(error) != ReachabilityVerdict::unreachable)
        return {false, "config_lost_not_unreachable"};
    // Has to be the last check, because it uses up one of the day's raises; placed earlier, a
    // refusal for another reason would cost one.
    if (!takeConfigLostRaise())
        return {false, "config_lost_rate_limited"};
    return {true, "config_lost"};
}

bool isOnPersonalTunnel()
{
    return isTunnelUp() && !VPNManager::shared().isOnServiceChannel();
}

Task<bool> raisePersonalTunnel()
{
    try {
        co_await VPNManager::shared().connect({.profileSubscriptionUrl = ImportedSource::stored()});
    } catch (const std::exception &) {
        // Only the tunnel's status tells whether it came up.
    }
    // Looks 32 times, 0.25 s apart, so about 8 s after connect() has returned. The service channel
    // doesn't count as success.
    for (int looks = 0; looks < 32; ++looks) {
        if (isOnPersonalTunnel())
            co_return true;
        co_await sleep(0.25s);
    }
    co_return false;
}

bool personalExhausted(const char *reason)
{
    // The stored time is what decide() reads for its two minutes. The result is false each time,
    // since the recorded decision is a refusal.
    Defaults::standard().set(exhaustedKey, Clock::shared().now());
    return record(Purpose::signIn, {false, reason});
}

} // namespace

const QStringList &textsOf(Purpose)
{
    // Has to keep the order of Purpose, one text for each value: repairButton is the fifth in
    // both.
    static const QStringList texts{"registration", "signIn",          "restrictedAreaInit", "subscriptionRecovery",
                                   "repairButton", "connectFallback", "configLost"};
    return texts;
}

bool ServiceChannelGate::allows(Purpose purpose)
{
    return record(purpose, decide(purpose));
}

bool ServiceChannelGate::mayChange(const std::exception_ptr &failure)
{
    if (errorAs<ConfigListError>(failure))
        return false;
    const auto answer = errorAs<APIError>(failure);
    if (!answer || answer->kind == APIError::NetworkError)
        return true;
    if (answer->kind != APIError::HttpError && answer->kind != APIError::ServerError)
        return false;
    // Any other refusal without the service's own code may be that of a filter on the way.
    const int status = answer->httpStatusCode.value_or(0);
    // A 403 without a service code may change, the same 403 with one may not; 401, 429 and 503 may
    // not either way. A missing status counts as 0 and passes if there is no code.
    return !answer->serverCode && status != 401 && status != 429 && status / 100 != 5;
}

bool ServiceChannelGate::allowsConfigLost(const std::exception_ptr &error)
{
    return record(Purpose::configLost, decideConfigLost(error));
}

Task<bool> ServiceChannelGate::allowsForSession()
{
    // Nothing is stored or recorded here: without a session, decide() lets sign-in and repair
    // through anyway.
    if (!hasSession())
        co_return false;
    if (!storedPersonalConfig())
        co_return personalExhausted("has_session_no_personal");
    const bool wasUp = isOnPersonalTunnel();
    // Taken before the raise, so that a switch-off during it or during the preflight can be told
    // from a failure.
    const int userOffCount = VPNManager::shared().userOffCount();
    const bool isUp = wasUp || co_await raisePersonalTunnel();
    // A tunnel that is up is not enough; the service must also answer through it.
    if (!isUp || co_await AuthPreflight::waitUntilReady(3s, 0s) != ReachabilityVerdict::reachable) {
        // With the count unchanged, the failure opens the two minutes. Otherwise even a time left
        // by an earlier failure is removed, so that the switch-off isn't followed by a channel.
        if (VPNManager::shared().userOffCount() == userOffCount)
            co_return personalExhausted(isUp ? "has_session_personal_no_api" : "has_session_personal_failed");
        // The person has ended their own tunnel, and wants no other in its place.
        Defaults::standard().remove(exhaustedKey);
        co_return false;
    }
    // The recorded refusal concerns the channel, which isn't needed. Its false is ignored, and the
    // caller gets true for the working tunnel.
    record(Purpose::signIn, {false, wasUp ? "has_session_personal_up" : "has_session_personal_zuriru"});
    co_return true;
}

void ServiceChannelGate::recordAccountEstablished()
{
    // Makes repeated calls cheap and keeps them out of the log. Once the marker exists,
    // generalRefusal turns down purposes other than signIn, repairButton and configLost.
    if (QFileInfo::exists(accountMarker()))
        return;
    if (createMarker(accountMarker()))
        AppLogger::vpn.info("Service channel: account recorded — the channel is no longer open to this install");
    else
        AppLogger::vpn.error("Service channel: could NOT write the account marker at %s", accountMarker());
}

void ServiceChannelGate::clearAccountRecord()
{
    if (!QFileInfo::exists(accountMarker()))
        return;
    if (Files::remove(accountMarker()))
        AppLogger::vpn.info("Service channel: account record cleared (deliberate sign-out or account switch)");
    else
        AppLogger::vpn.error("Service channel: could NOT remove the account marker at %s", accountMarker());
}

bool ServiceChannelGate::hasPassedSignInScreen()
{
    return Defaults::standard().get(passedSignInKey, false);
}

void ServiceChannelGate::markPassedSignInScreen(bool hasPassed)
{
    // Passes true or no value, never false; reading falls back to false.
    Defaults::standard().set(passedSignInKey, hasPassed ? std::optional(true) : std::nullopt);
}

bool ServiceChannelGate::signedOutDeliberately()
{
    // Either trace is enough, so a sign-out still holds after the defaults have been reset.
    return hasSignedOutMarker() || Defaults::standard().get(signedOutKey, false);
}

bool ServiceChannelGate::hasSignedOutMarker()
{
    return QFileInfo::exists(signedOutMarker());
}

void ServiceChannelGate::markSignedOutDeliberately(bool signedOut)
{
    Defaults::standard().set(signedOutKey, signedOut ? std::optional(true) : std::nullopt);
    // The two traces are written independently: if the file can't be changed, that is logged and
    // the setting stands.
    if (!(signedOut ? createMarker(signedOutMarker()) : Files::remove(signedOutMarker())))
        AppLogger::vpn.error("Could NOT %s the sign-out marker at %s", signedOut ? "write" : "remove",
                             signedOutMarker());
}
