#include "ZuriruExt/start/EntryRotation.h"

#include "Platform/network/Address.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/StartMarks.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"

namespace {

std::optional<VPNEntry> successorOf(const VPNEntry &failed, const VPNEntriesBlock &block,
                                    const VPNEntries::Times &failedAt)
{
    if (!failed.group)
        return std::nullopt;
    const bool isPicked = StartMarks::explicitPickAllowed(*failed.group);
    const auto next =
        VPNEntries::attemptOrder(block, failed.group, failedAt, failed.manualOnly || isPicked, isPicked).value(0);
    if (!next.group || next.group->toLower() != failed.group->toLower() || failedAt.contains(next.id))
        return std::nullopt;
    return next;
}

bool needsNoEscapes(const QString &credential)
{
    static const QRegularExpression plain(R"(\A[\p{L}\p{M}\p{N}._~-]+\z)");
    return plain.match(credential).hasMatch();
}

std::optional<QString> linkTo(const VPNEntry &entry, const VPNEntriesBlock &block)
{
    auto addresses = entry.literalAddresses();
    addresses.removeIf([](const QString &address) { return !parseSocketAddress(address); });
    const auto credentials = block.credentials.value_or(VPNEntriesCredentials());
    if (addresses.isEmpty() || !needsNoEscapes(credentials.username) || !needsNoEscapes(credentials.password))
        return std::nullopt;
    return entryLink(entry, addresses.join(','), false, credentials, {"sv", QString::number(block.v)});
}

} // namespace

std::optional<EntryRotation> rotateRecentlyFailedEntry(const QString &uri)
{
    const auto &entries = VPNEntries::shared();
    const auto number = TrustZuriruConfig::entryNumber(uri);
    const auto failedAt = entries.recentlyFailedAt();
    if (!entries.enabled || !number || !failedAt.contains(*number))
        return std::nullopt;
    const auto block = entries.current();
    // The new link is a direct one.
    const auto failed = block && !block->relayForced.value_or(false) ? block->entry(*number) : std::nullopt;
    const auto next = failed ? successorOf(*failed, *block, failedAt) : std::nullopt;
    const auto link = next ? linkTo(*next, *block) : std::nullopt;
    if (!link)
        return std::nullopt;
    return EntryRotation{*link, *number, next->id};
}
