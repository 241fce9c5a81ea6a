/*
 * Translates the state of the shared diagnosis into texts and rows for QML, and passes the
 * person's input back to it. The model holds no copy of that state: each getter reads it afresh,
 * and the observation made in the constructor tells QML when to read again. The rows of the checks
 * have a signal of their own.
 */
#include "TAVIONE/diagnosis/ConnectionDiagnosticsModel.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVIONE/diagnosis/ConnectionDiagnostics.h"

/// A finding is worded for the report. The person sees what needs no words as it is, and the rest in their language.
static QString detailOf(const DiagnosticProbe &probe)
{
    // The whole detail must match: "HTTP 502", "3/5", a numeric address, or nothing at all.
    static const QRegularExpression wordless(R"(\A(HTTP \d+|[\da-f.:/]*)\z)");
    static const QHash<QString, const char *> worded = {{"timeout", textKey("diag_fail_no_answer")},
                                                        {"no answer", textKey("diag_fail_no_answer")},
                                                        {"no network", textKey("vpn_no_internet_title")},
                                                        {"no traffic", textKey("diag_fail_no_traffic")}};
    const auto &detail = probe.detail;
    // Here the detail is the key of a text, not a finding's wording, so this must come before the
    // other tests.
    if (probe.state == DiagnosticProbe::notApplicable)
        return localized(detail);
    if (detail.contains(wordless))
        return detail;
    // The last word is the host to which the request was redirected.
    if (detail.startsWith("redirected to "))
        return localized("diag_fail_redirected", detail.section(' ', -1));
    // The first word is the variable's name, as in "https_proxy is set".
    if (detail.endsWith(" is set"))
        return localized("diag_fail_proxy", detail.section(' ', 0, 0));
    // A failure with unknown wording gets the general text. Other states show nothing rather than
    // an untranslated word.
    return probe.state == DiagnosticProbe::failed ? localized(worded.value(detail, textKey("diag_fail_other")))
                                                  : QString();
}

static const ConnectionDiagnostics::State &state()
{
    return ConnectionDiagnostics::shared().state;
}

ConnectionDiagnosticsModel::ConnectionDiagnosticsModel()
{
    // The rows depend on whether there is an upload error, so they are announced when one appears
    // or goes. The probes don't change while it stands, because a new run clears it first.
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
    // The verdict stays until the next run begins, whether or not the report was sent.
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
    // No report was filed under a code, so the last eight characters of the device's id stand in,
    // in capitals.
    if (isUnsent())
        return SharedAuthKeychain::getOrCreateDeviceId().right(8).toUpper();
    return state().resultCode.value_or(QString());
}

QList<DiagnosisRow> ConnectionDiagnosticsModel::checks()
{
    QList<DiagnosisRow> rows;
    for (const auto &probe : isUnsent() ? state().probes : QList<DiagnosticProbe>()) {
        rows << DiagnosisRow{localized(probe.titleKey), detailOf(probe),
                             probe.ms ? localized("diag_duration", *probe.ms) : QString(),
                             probe.state == DiagnosticProbe::ok, probe.state == DiagnosticProbe::failed};
    }
    return rows;
}

QList<DiagnosisReason> ConnectionDiagnosticsModel::reasons()
{
    // The keys are what the diagnosis stores and reports; the texts are for the screen.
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
    // The comment kept may be shorter than the one given, so QML is told to read it back.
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
