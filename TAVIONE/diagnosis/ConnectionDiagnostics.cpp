/*
 * Runs the connection checks one by one, derives a verdict, builds a report and uploads it. The
 * state is published after each step, so a screen can follow the run or come back to it later. The
 * report is kept apart from the state, so that a failed upload can be repeated without new checks.
 * A logout or a switch of the account ends the work and empties both.
 */
#include "TAVIONE/diagnosis/ConnectionDiagnostics.h"

#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/diagnosis/DiagnosticsAPI.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/diagnosis/DiagnosisChecks.h"
#include "TAVIONE/diagnosis/DiagnosisReport.h"

static QString verdictOn(const QList<DiagnosticProbe> &probes)
{
    // The order of the checks decides: if "dns_backend" and "https_backend" both failed, the key
    // is "diag_verdict_dns_backend".
    const auto failure = std::ranges::find(probes, DiagnosticProbe::failed, &DiagnosticProbe::state);
    return "diag_verdict_" + (failure == probes.end() ? "ok" : failure->name);
}

ConnectionDiagnostics &ConnectionDiagnostics::shared()
{
    return World::shared<ConnectionDiagnostics>();
}

ConnectionDiagnostics::ConnectionDiagnostics()
    : signedOut_(observe<UserDidLogout>([this] { forget(); })),
      switched_(observe<AccountIdentitySwitched>([this] { forget(); }))
{
}

void ConnectionDiagnostics::setUserReason(const std::optional<QString> &reason)
{
    change([&](State &now) { now.userReason = reason; });
}

void ConnectionDiagnostics::setUserComment(const QString &comment)
{
    constexpr qsizetype longest = 500;
    // Cutting in UTF-32 can't split a surrogate pair, as cutting the QString itself could.
    change(
        [&](State &now) { now.userComment = QString::fromStdU32String(comment.toStdU32String().substr(0, longest)); });
}

void ConnectionDiagnostics::run()
{
    if (state->isRunning)
        return;
    report_.reset();
    // The last run's verdict, code and error go, while the person's reason and comment stay. The
    // report takes both as they are now; later edits don't reach it.
    state_ = {.isRunning = true,
              .probes = DiagnosisChecks::list(),
              .userReason = state->userReason,
              .userComment = state->userComment};
    tasks_.start(diagnose(state->userReason, state->userComment.trimmed()));
}

void ConnectionDiagnostics::retryUpload()
{
    // A code means that the report has been filed, and without a report there is nothing to send.
    if (state->isRunning || state->resultCode || !report_)
        return;
    change([](State &now) {
        now.isRunning = true;
        now.uploadError.reset();
    });
    tasks_.start(upload());
}

Task<> ConnectionDiagnostics::diagnose(std::optional<QString> reason, QString comment)
{
    const auto start = Clock::shared().date();
    DiagnosisChecks checks;
    for (qsizetype i = 0; i < state->probes.size(); ++i) {
        change([&](State &now) { now.probes[i].state = DiagnosticProbe::running; });
        // The index fits both lists, as the probes were made from the same list of checks in the
        // same order.
        const auto finding = co_await checks.run(i);
        change([&](State &now) {
            now.probes[i].state = finding.state;
            now.probes[i].ms = finding.ms;
            now.probes[i].detail = finding.detail;
        });
    }
    change([](State &now) { now.verdictKey = verdictOn(now.probes); });
    AppLogger::app.info("Diagnosis: %s", *state->verdictKey);

    report_ = diagnosisReport(checks, state->probes, start);
    report_->userReason = reason;
    if (!comment.isEmpty())
        report_->userComment = comment;
    co_await upload();
}

Task<> ConnectionDiagnostics::upload()
{
    std::optional<QString> code, error;
    try {
        const auto reply = co_await api::postDiagnostics(*report_);
        // Success without a code counts as a failure, since the person would have nothing to tell
        // the support.
        if (reply.success && !reply.code.value_or(QString()).isEmpty())
            code = reply.code;
        else
            error = "the service has not filed the report";
    } catch (const std::exception &) {
        error = formatted(u"%@", std::current_exception());
    }
    if (error)
        AppLogger::app.error("Diagnosis not sent: %s", *error);
    change([&](State &now) {
        now.resultCode = code;
        now.uploadError = error;
        now.isRunning = false;
    });
}

void ConnectionDiagnostics::change(const std::function<void(State &)> &edit)
{
    State next = state;
    edit(next);
    state_ = std::move(next);
}

void ConnectionDiagnostics::forget()
{
    // The tasks end first: a diagnosis still running would write to probes that the new state no
    // longer has.
    tasks_.endAll();
    report_.reset();
    state_ = State();
}
