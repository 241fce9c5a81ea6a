#include "TAVIONE/diagnosis/ConnectionDiagnosticsModel.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVIONE/diagnosis/ConnectionDiagnostics.h"

static const ConnectionDiagnostics::State &state()
{
    return ConnectionDiagnostics::shared().state;
}

ConnectionDiagnosticsModel::ConnectionDiagnosticsModel()
{
    state_ = ConnectionDiagnostics::shared().state.observe([this, wasUnsent = isUnsent()](const auto &now) mutable {
        Q_EMIT changed();
        if (std::exchange(wasUnsent, now.uploadError.has_value()) != now.uploadError.has_value())
            Q_EMIT checksChanged();
    });
}

bool ConnectionDiagnosticsModel::isRunning()
{
    return state().isRunning;
}

QString ConnectionDiagnosticsModel::progressText()
{
    const auto &probes = state().probes;
    return localized("diag_progress", std::ranges::count_if(probes, &DiagnosticProbe::isDone), probes.size());
}

QString ConnectionDiagnosticsModel::buttonText()
{
    if (isRunning())
        return localized("diag_running");
    return state().verdictKey ? localized("diag_run_again") : localized("diag_start");
}

bool ConnectionDiagnosticsModel::isSent()
{
    return state().resultCode.has_value();
}

bool ConnectionDiagnosticsModel::isUnsent()
{
    return state().uploadError.has_value();
}

QString ConnectionDiagnosticsModel::code()
{
    if (isUnsent())
        return SharedAuthKeychain::getOrCreateDeviceId().right(8).toUpper();
    return state().resultCode.value_or(QString());
}

QList<DiagnosisRow> ConnectionDiagnosticsModel::checks()
{
    QList<DiagnosisRow> rows;
    for (const auto &probe : isUnsent() ? state().probes : QList<DiagnosticProbe>()) {
        rows << DiagnosisRow{localized(probe.titleKey),
                             probe.state == DiagnosticProbe::notApplicable ? localized(probe.detail) : probe.detail,
                             probe.ms ? localized("diag_duration", *probe.ms) : QString(),
                             probe.state == DiagnosticProbe::ok, probe.state == DiagnosticProbe::failed};
    }
    return rows;
}

QList<DiagnosisReason> ConnectionDiagnosticsModel::reasons()
{
    return {{"not_connecting", localized("diag_reason_not_connecting")},
            {"slow", localized("diag_reason_slow")},
            {"sites", localized("diag_reason_sites")},
            {"just_checking", localized("diag_reason_just_checking")}};
}

QString ConnectionDiagnosticsModel::reason()
{
    return state().userReason.value_or(QString());
}

QString ConnectionDiagnosticsModel::comment()
{
    return state().userComment;
}

void ConnectionDiagnosticsModel::setComment(const QString &comment)
{
    ConnectionDiagnostics::shared().setUserComment(comment);
    Q_EMIT changed();
}

void ConnectionDiagnosticsModel::toggleReason(const QString &key)
{
    ConnectionDiagnostics::shared().setUserReason(key == reason() ? std::nullopt : std::optional(key));
}

void ConnectionDiagnosticsModel::run()
{
    ConnectionDiagnostics::shared().run();
}

void ConnectionDiagnosticsModel::retryUpload()
{
    ConnectionDiagnostics::shared().retryUpload();
}
