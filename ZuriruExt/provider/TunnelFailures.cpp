#include "ZuriruExt/provider/TunnelFailures.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/tasks/Timing.h"
#include "Platform/tunnel/TunnelEngine.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/tunnel/ReplacementAsk.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "TAVICore/tunnel/ZuriruFailRecord.h"
#include "ZuriruExt/channel/VPNTransition.h"
#include "ZuriruExt/provider/TunnelLog.h"

namespace {

constexpr auto replacementWait = 8s;

struct FailureClass {
    const char *reason;
    const char *stage;
    QStringList words;
};

/// But for a rejected document, an engine tells what went wrong in words alone.
FailureClass classify(const VPNError &error)
{
    if (TunnelEngine::isRejection(error))
        return {"config_unparsed", "config"};
    static const FailureClass classes[] = {
        {"tcp_timeout", "tcp", {"timed out", "timeout"}},
        {"tcp_refused", "tcp", {"refused"}},
        {"tls_fail", "tls", {"tls", "ssl", "certificate"}},
        {"dns_fail", "dns", {"dns", "resolve", "hostname"}},
        {"auth_reject", "handshake", {"auth", "403"}},
        {"handshake_reject", "handshake", {"handshake"}},
        {"network_lost", "tcp", {"connection lost", "connection was lost"}},
        {"cancelled_by_user", "zuriru", {"cancel"}},
    };
    const QString description = QString::fromUtf8(error.what()).toLower();
    for (const auto &known : classes) {
        if (std::ranges::any_of(known.words, [&](const QString &word) { return description.contains(word); }))
            return known;
    }
    return {"zuriru_start_fail", "zuriru"};
}

Task<Replacement> askOrRefund(QString config)
{
    const auto replacement = co_await askReplacement(config, TunnelLog::write);
    if (!replacement.hasVerdict)
        ClientPolicy::refundReplacementAsk();
    co_return replacement;
}

Task<> askAfterFailedStart(QString config)
{
    if ((co_await askOrRefund(config)).config)
        tunnelLog("Replacement node stored — the next raise will use it");
}

Task<> askAfterLoss(QString config)
{
    const auto replacement = co_await askOrRefund(config);
    if (replacement.config) {
        tunnelLog("Replacement node stored after the framework gave up — the next raise will use it");
    } else {
        tunnelLog("No replacement after the framework gave up (verdict=%s) — the next raise uses the app's own config",
                  replacement.hasVerdict);
    }
}

} // namespace

void TunnelFailures::startFailed(const QString &config, const VPNError &error, qint64 innerMs)
{
    tunnelLog("ERROR: the engine failed after %d ms", innerMs);
    tunnelLog("ERROR domain: %s, code: %d, description: %s", error.domain, error.code,
              error.text.isEmpty() ? "-" : error.text);
    const auto failure = classify(error);
    ZuriruFailRecord::write(failure.reason, failure.stage, QString::fromUtf8(error.what()), innerMs);
    if (TunnelEngine::isRejection(error)) {
        tunnelLog("Raise failed on OUR side (dns/parse/profile TOML) — not reporting the node as unreachable, no "
                  "replacement asked");
        return;
    }
    if (const auto entry = ZuriruEntryRecord::startedEntryId())
        VPNEntries::shared().markFailed(*entry, std::nullopt);
    if (ClientPolicy::takeReplacementAsk(TunnelLog::write))
        start(askAfterFailedStart(config));
}

Task<> TunnelFailures::sessionLost(QString config)
{
    tunnelLog("Framework cancelled the tunnel on its own (session recovery exhausted) — asking the server for a "
              "replacement before letting it go");
    ZuriruFailRecord::write("session_lost", "zuriru", "framework cancelled the tunnel: session recovery exhausted");
    AppGroup::defaults().set("vpnSessionLostAt", Clock::shared().now());
    postVPNTransition({.event = "layer-fire", .stage = "framework", .action = "session_lost"});
    if (!ClientPolicy::takeReplacementAsk(TunnelLog::write))
        co_return;
    const Task<> ask = start(askAfterLoss(config));
    try {
        co_await withTimeout(replacementWait, ask);
    } catch (const TimedOut &) {
        tunnelLog("Replacement ask did not return in %ds — letting the framework's cancel through",
                  replacementWait.count());
    }
}
