#include "TAVIONE/connection/entries/EntryPick.h"

#include "Platform/network/Address.h"
#include "TAVICore/tunnel/ConfigLink.h"

std::optional<EntryPick> EntryPick::of(const EntryWalk::Step &step, qint64 version,
                                       const VPNEntriesCredentials &credentials)
{
    static const QRegularExpression plain(R"(\A[\p{L}\p{N}._~-]+\z)");
    if (!parseSocketAddress(step.address) || !plain.match(credentials.username).hasMatch()
        || !plain.match(credentials.password).hasMatch())
        return std::nullopt;
    const auto link = entryLink(step.entry, step.address, step.h3, credentials, {"ev", QString::number(version)});
    if (!link)
        return std::nullopt;
    return EntryPick{*link, step.entry.id, version, step.reserve ? "reserve" : "entries", step.h3, step.relay};
}
