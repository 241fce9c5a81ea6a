#include "TAVICore/tunnel/StartMarks.h"

#include "Platform/defaults/Defaults.h"
#include "TAVICore/brand/AppGroup.h"

namespace {

constexpr auto appStartKey = "vpnAppStartAt";
/// When the wait has ended; 0 while it lasts.
constexpr auto keychainWaitKey = "vpnKeychainWaitEndedAt";
constexpr auto configSourceKey = "vpnConfigSource";
constexpr auto pickScopeKey = "vpnDirectReturnScope";
constexpr auto pickAllowedKey = "vpnExplicitPickAllowed";

} // namespace

void StartMarks::noteAppStart()
{
    AppGroup::defaults().set(appStartKey, Clock::shared().now());
}

bool StartMarks::takeAppStart()
{
    auto &suite = AppGroup::defaults();
    const Seconds age(Clock::shared().now() - suite.get(appStartKey, 0.0));
    suite.removeAll({appStartKey, keychainWaitKey});
    return age >= -1s && age < 45s;
}

void StartMarks::keychainWaitBegan()
{
    AppGroup::defaults().set(keychainWaitKey, 0.0);
}

void StartMarks::keychainWaitEnded()
{
    if (AppGroup::defaults().has(keychainWaitKey))
        AppGroup::defaults().set(keychainWaitKey, Clock::shared().now());
}

bool StartMarks::hasWaitedForKeychain(Seconds recently)
{
    const auto endedAt = AppGroup::defaults().get<double>(keychainWaitKey);
    const auto age = endedAt ? Clock::shared().ageOf(*endedAt) : std::nullopt;
    return endedAt == 0.0 || (age && *age < recently);
}

void StartMarks::noteConfigSource(const QString &source)
{
    AppGroup::defaults().set(configSourceKey, source);
}

std::optional<QString> StartMarks::configSource()
{
    return AppGroup::defaults().get<QString>(configSourceKey);
}

void StartMarks::notePick(const QString &scope, bool isAllowed)
{
    auto &suite = AppGroup::defaults();
    suite.transaction([&] {
        suite.set(pickScopeKey, scope);
        suite.set(pickAllowedKey, isAllowed);
    });
}

std::optional<QString> StartMarks::pickScope()
{
    return AppGroup::defaults().get<QString>(pickScopeKey);
}

bool StartMarks::explicitPickAllowed(const QString &group)
{
    const auto scope = pickScope();
    return AppGroup::defaults().get(pickAllowedKey, false) && scope && scope->toLower() == group.toLower();
}
