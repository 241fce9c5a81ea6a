/*
 * Turns the targets named by the service into probe results. Each location and public host gets a
 * TCP and a TLS probe, and the optional data probe a download. All go through measured, so an
 * error or timeout ends up in its own result and leaves the others alone.
 */
#include "TAVIONE/diagnosis/TargetProbes.h"

#include "Platform/tasks/Timing.h"
#include "Platform/tls/Connection.h"
#include "TAVIONE/diagnosis/Probing.h"

namespace {

using Result = DiagnosticsPayload::ProbeV2;

/// Each takes a socket, and a process has about a thousand. The others are reported as skipped.
constexpr qsizetype mostProbes = 400;
constexpr qint64 usualDownload = 64 << 10;

Task<Result> report(Result result, Task<Finding> probe)
{
    const auto finding = co_await measured(std::move(probe));
    result.ok = finding.state == DiagnosticProbe::ok;
    result.ms = finding.ms;
    if (!*result.ok)
        result.error = finding.detail;
    co_return result;
}

Task<Result> skip(Result result)
{
    result.skipped = true;
    co_return result;
}

// Connecting, the request and the body share the one time limit of measured. Redirects aren't
// followed, so a 302 fails as "HTTP 302". The count goes through the pointer because it must
// survive a failure or timeout, which a returned finding couldn't carry.
Task<Finding> download(DiagnosticDataProbe source, qint64 *bytes)
{
    const auto name = source.sni.value_or(source.host);
    const auto connection = co_await openTLS(source.host, quint16(source.port), name);
    const auto head = co_await askFor(connection, name, source.path.value_or("/"));
    if (head.status / 100 != 2)
        co_return Finding::failure(QString("HTTP %1").arg(head.status));
    // Body bytes that came along with the head count as well.
    for (*bytes = head.bodyBytes; *bytes < source.bytes.value_or(usualDownload);) {
        const auto more = (co_await connection->receive()).size();
        // With a requested size, an early end is a failure. Without one, a body shorter than 64
        // KiB is simply complete and passes.
        if (more == 0)
            co_return source.bytes ? Finding::failure("ended early") : Finding::passed();
        *bytes += more;
    }
    co_return Finding::passed();
}

/// Where a network lets only the first kilobytes through, their count tells so.
Task<Result> probeData(DiagnosticDataProbe source)
{
    qint64 bytes = 0;
    auto result = co_await report({.id = "data_node", .group = "data"}, download(source, &bytes));
    result.bytes = bytes;
    co_return result;
}

} // namespace

Task<QList<Result>> probeTargets(DiagnosticTargets targets)
{
    QList<Task<Result>> probes;
    const auto add = [&](const auto &list, const QString &prefix, const QString &group) {
        for (const auto &target : list.value_or(QList<DiagnosticTarget>())) {
            const Result tcp{prefix + "_tcp", group, target.targetId};
            const Result tls{prefix + "_tls", group, target.targetId};
            const auto port = quint16(target.port);
            // Each target adds two entries, skipped ones included, so the limit is reached after
            // 200 targets, and the public ones, added last, are the first to be left out. The
            // comparison finds ports outside 16 bits: 70000 would turn into 4464.
            if (probes.size() >= mostProbes || port != target.port)
                probes << skip(tcp) << skip(tls);
            else
                probes << report(tcp, probeTCP(target.host, port))
                       << report(tls, probeTLS(target.host, port, target.sni.value_or(target.host)));
        }
    };
    add(targets.locations, "loc", "location");
    add(targets.publicTargets, "public", "public");
    if (targets.dataProbe)
        probes << probeData(*targets.dataProbe);
    return all(probes);
}
