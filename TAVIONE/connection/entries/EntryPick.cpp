#include "TAVIONE/connection/entries/EntryPick.h"

#include "Platform/network/Address.h"
#include "TAVICore/tunnel/ConfigLink.h"

std::optional<EntryPick> EntryPick::of(const EntryWalk::Step &step, qint64 version,
                                       const VPNEntriesCredentials &credentials)
{
    static const QRegularExpression plain(R"(\A[\p{L}\p{N}._~-]+\z)");
    if (step.entry.name.isEmpty() || !parseSocketAddress(step.address) || !plain.match(credentials.username).hasMatch()
        || !plain.match(credentials.password).hasMatch())
        return std::nullopt;

    const ConfigLink link{.user = credentials.username,
                          .password = credentials.password,
                          .host = step.entry.name,
                          .port = quint16(step.entry.port),
                          .query = {{"protocol", step.h3 ? "http3" : "http2"},
                                    {"has_ipv6", step.entry.hasIpv6 ? "true" : "false"},
                                    {"anti_dpi", "true"},
                                    {"skip_verify", "false"},
                                    {"addrs", step.address},
                                    {"entry", QString::number(step.entry.id)},
                                    {"ev", QString::number(version)}}};
    // A name that is no host would change what the link says.
    if (ConfigLink::parse(link.text()) != link)
        return std::nullopt;
    return EntryPick{link.text(), step.entry.id, version, step.reserve ? "reserve" : "entries", step.h3, step.relay};
}
