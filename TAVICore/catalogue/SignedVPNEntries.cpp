#include "TAVICore/catalogue/SignedVPNEntries.h"

#include "Platform/network/Address.h"
#include "Platform/world/World.h"

void VPNEntriesPayload::fields(JsonFields &json)
{
    json(NAMED(purpose, v, issued, expires, entries, revoke));
}

bool VPNEntriesPayload::isSound() const
{
    return std::ranges::all_of(entries, [](const VPNEntry &entry) {
        const auto literal = entry.literalAddresses();
        return !entry.name.isEmpty() && std::ranges::all_of(literal, [](const QString &address) {
            return isPublicAddress(parseSocketAddress(address)->host.toString());
        });
    });
}

SignedVPNEntries &SignedVPNEntries::shared()
{
    return World::shared<SignedVPNEntries>();
}

SignedVPNEntries::SignedVPNEntries()
    : SignedDocumentOf({.name = "SignedVPNEntries",
                        .purpose = "tavi-vpn-entries",
                        .prefix = "vpnEntriesReserve.",
                        .longest = 262144})
{
}
