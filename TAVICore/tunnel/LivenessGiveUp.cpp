#include "TAVICore/tunnel/LivenessGiveUp.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/time/Clock.h"
#include "TAVICore/brand/AppGroup.h"

namespace {

constexpr auto gaveUpKey = "vpnLivenessGaveUpAt";
constexpr auto disarmKey = "vpnExtensionAsksOnDemandDisarm";
constexpr auto disarmAtKey = "vpnExtensionAsksOnDemandDisarmAt";

} // namespace

void LivenessGiveUp::note()
{
    AppGroup::defaults().set(gaveUpKey, Clock::shared().now());
}

std::optional<double> LivenessGiveUp::at()
{
    return AppGroup::defaults().get<double>(gaveUpKey);
}

void LivenessGiveUp::forget()
{
    AppGroup::defaults().removeAll({gaveUpKey, disarmKey, disarmAtKey});
}

void LivenessGiveUp::askToDisarm()
{
    auto &suite = AppGroup::defaults();
    suite.transaction([&] {
        suite.set(disarmKey, true);
        suite.set(disarmAtKey, Clock::shared().now());
    });
}

std::optional<double> LivenessGiveUp::disarmAskedAt()
{
    const auto &suite = AppGroup::defaults();
    return suite.get(disarmKey, false) ? std::optional(suite.get(disarmAtKey, 0.0)) : std::nullopt;
}

void LivenessGiveUp::dropDisarmRequest()
{
    AppGroup::defaults().removeAll({disarmKey, disarmAtKey});
}
