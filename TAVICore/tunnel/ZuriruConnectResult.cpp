#include "TAVICore/tunnel/ZuriruConnectResult.h"

#include "Platform/defaults/Defaults.h"
#include "TAVICore/brand/AppGroup.h"

namespace {

constexpr auto resultKey = "vpnExtConnectResult";
constexpr auto reasonKey = "vpnExtConnectResultReason";
constexpr auto atKey = "vpnExtConnectResultAt";
constexpr auto hostKey = "vpnExtConnectResultHost";
constexpr auto secondsKey = "vpnExtConnectResultSeconds";
constexpr auto inBytesKey = "vpnExtConnectResultInBytes";
constexpr auto outBytesKey = "vpnExtConnectResultOutBytes";
constexpr SelectedEntry::Keys entryKeys{"vpnExtConnectResultEntryAddr", "vpnExtConnectResultEntryBy",
                                        "vpnExtConnectResultEntryPingMs", "vpnExtConnectResultEntryName"};

} // namespace

void ZuriruConnectResult::store() const
{
    auto &suite = AppGroup::defaults();
    suite.transaction([&] {
        suite.set(resultKey, result);
        suite.set(reasonKey, reason);
        suite.set(atKey, at);
        suite.set(hostKey, host);
        suite.set(secondsKey, seconds);
        suite.set(inBytesKey, inBytes);
        suite.set(outBytesKey, outBytes);
        entryKeys.write(entry);
    });
}

std::optional<ZuriruConnectResult> ZuriruConnectResult::last()
{
    const auto &suite = AppGroup::defaults();
    const auto result = suite.get<QString>(resultKey);
    if (!result)
        return std::nullopt;
    return ZuriruConnectResult{.result = *result,
                               .reason = suite.get<QString>(reasonKey),
                               .at = suite.get(atKey, 0.0),
                               .host = suite.get<QString>(hostKey, {}),
                               .seconds = suite.get(secondsKey, 0.0),
                               .inBytes = suite.get<qint64>(inBytesKey),
                               .outBytes = suite.get<qint64>(outBytesKey),
                               .entry = entryKeys.read()};
}

std::optional<ZuriruConnectResult> ZuriruConnectResult::take()
{
    auto &suite = AppGroup::defaults();
    return suite.transaction([&] {
        const auto taken = last();
        suite.removeAll({resultKey, reasonKey, atKey, hostKey, secondsKey, inBytesKey, outBytesKey});
        entryKeys.write(std::nullopt);
        return taken;
    });
}
