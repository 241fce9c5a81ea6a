#include "TAVICore/tunnel/PhaseProbe.h"

#include "Platform/tasks/Timing.h"
#include "Platform/tls/Connection.h"

static QString shortErrorWord(const ConnectionError &error)
{
    switch (error.kind) {
    case ConnectionError::Kind::System:
        return error.code == ETIMEDOUT ? "timeout" : QString("posix%1").arg(error.code);
    case ConnectionError::Kind::DNS:
        return QString("dns%1").arg(error.code);
    case ConnectionError::Kind::TLS:
        return QString("tls%1").arg(error.code);
    case ConnectionError::Kind::Other:
        break;
    }
    return "other";
}

Task<PhaseProbe> PhaseProbe::run(QString address, std::optional<QString> sni, Seconds timeout)
{
    QString host = address.section(':', 0, -2);
    const quint16 port = address.section(':', -1).toUShort();
    if (host.isEmpty() || port == 0)
        co_return PhaseProbe{0, "addr"};
    if (host.startsWith('[') && host.endsWith(']'))
        host = host.mid(1).chopped(1);
    std::optional<TLSOptions> tls;
    if (sni)
        tls = {.serverName = *sni, .protocols = {"h2"}, .accepts = [](const auto &) { return true; }};

    PhaseProbe probe;
    const auto begun = Clock::shared().uptime();
    try {
        co_await withTimeout(timeout, Connection::open(host, port, tls, Route::OutsideTunnel));
    } catch (const TimedOut &) {
        probe.err = "timeout";
    } catch (const ConnectionError &error) {
        probe.err = shortErrorWord(error);
    }
    probe.ms = qint64((Clock::shared().uptime() - begun) / 1ms);
    co_return probe;
}

Task<QJsonObject> PhaseProbe::relayPhases(QString relay, std::optional<QString> sni, QString reason)
{
    constexpr auto timeout = 2s;
    QJsonObject phaseMs;
    const auto brokeAt = [&](const char *phase, const PhaseProbe &probe) {
        return QJsonObject{{"relayPhase", phase}, {"relayPhaseErr", *probe.err}, {"phaseMs", phaseMs}};
    };
    const auto tcp = co_await run(relay, std::nullopt, timeout);
    if (!tcp.ok())
        co_return brokeAt("relay_tcp", tcp);
    phaseMs["relay_tcp"] = tcp.ms;
    if (sni && !sni->isEmpty()) {
        const auto tls = co_await run(relay, sni, timeout);
        if (!tls.ok())
            co_return brokeAt("tls", tls);
        phaseMs["tls"] = tls.ms;
    }
    co_return QJsonObject{{"relayPhase", reason == "auth_reject" ? "auth" : "tt_handshake"}, {"phaseMs", phaseMs}};
}
