/*
 * Remembers two facts from the last known state in the defaults of the app group, so that they can
 * be read without the state itself. save() overwrites both and clear() forgets them, after which
 * mayBeProtected() answers true again.
 */
#include "TAVICore/protection/DNSProtectionFlags.h"

#include "Platform/defaults/Defaults.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/protection/DNSProtectionState.h"

static constexpr auto availableKey = "dnsProtectionAvailable.v1";
static constexpr auto anyOnKey = "dnsProtectionAnyOn.v1";

void DNSProtectionFlags::save(const DNSProtectionState &state)
{
    const auto isActive = [&](DNSProtectionCategory category) { return state.isActive(category); };
    AppGroup::defaults().set(availableKey, state.available);
    AppGroup::defaults().set(anyOnKey, std::ranges::any_of(dnsProtectionCategories, isActive));
}

void DNSProtectionFlags::clear()
{
    AppGroup::defaults().removeAll({availableKey, anyOnKey});
}

bool DNSProtectionFlags::mayBeProtected()
{
    // A missing value counts as true, so protection is ruled out only by a stored false.
    return AppGroup::defaults().get(availableKey, true) && AppGroup::defaults().get(anyOnKey, true);
}
