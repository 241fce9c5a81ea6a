#include "VPNService/Tunnel.h"

using Operation = VPNRequest::Operation;

Tunnel::Tunnel(LaunchExtension launch, std::function<void(const TunnelState &)> changed)
    : launch_(std::move(launch)), changed_(std::move(changed))
{
}

void Tunnel::start(const StoredProfile &profile, const TunnelOptions &options)
{
    if (isActive(state_.status) && state_.profile == profile.id)
        return;
    next_ = Start{profile, options};
    if (isDown())
        beginNext();
    else
        lower(StopReason::superceded);
}

void Tunnel::stop(const QString &profile, StopReason reason)
{
    if (next_ && next_->profile.id == profile)
        next_.reset();
    if (state_.profile == profile)
        lower(reason);
}

void Tunnel::stopAny(StopReason reason)
{
    next_.reset();
    lower(reason);
}

void Tunnel::ask(const VPNRequest &request, Reply reply)
{
    const bool isTraffic = request.operation == Operation::traffic;
    if (request.profile != state_.profile || (isTraffic ? isDown() : !isActive(state_.status)))
        return reply(answerWhenDown(request.profile));
    questions_[++lastQuestion_] = std::move(reply);
    extension_->line->send({.request = request, .question = lastQuestion_});
}

void Tunnel::beginNext()
{
    state_.lastError.reset();
    begin(*std::exchange(next_, {}));
}

void Tunnel::begin(const Start &start)
{
    limit_.stop();
    lastTraffic_.reset();
    if (state_.profile != start.profile.id)
        state_ = {start.profile.id};
    setStatus(TunnelStatus::connecting);
    if (!extension_ || extension_->provider != start.profile.settings.provider)
        launch(start.profile.settings.provider);
    extension_->line->send({{.operation = Operation::start, .options = start.options}, start.profile.settings});
}

void Tunnel::launch(const QString &provider)
{
    extension_.reset();
    auto line = launch_(provider);
    Observation reports(line->reports.add([this](const ExtensionReport &report) { receive(report); }));
    Observation end(line->end.add([this] { lose("The tunnel's extension has died, or can't be started"); }));
    extension_ = Running{provider, std::move(line), std::move(reports), std::move(end)};
}

void Tunnel::lower(StopReason reason)
{
    if (!isActive(state_.status))
        return;
    setStatus(TunnelStatus::disconnecting);
    extension_->line->send({{.operation = Operation::stop, .reason = int(reason)}});
}

void Tunnel::receive(const ExtensionReport &report)
{
    if (!report.state) {
        if (const auto question = questions_.extract(report.question))
            question.mapped()(report.answer);
    } else if (report.state->status == TunnelStatus::disconnected) {
        lastTraffic_ = report.answer.traffic;
        finish(report.state->lastError);
    } else if (isActive(state_.status)) {
        // What crossed our stop on its way is no longer news.
        state_.deviceName = report.state->deviceName;
        state_.networkSettings = report.state->networkSettings;
        setStatus(report.state->status);
    }
}

void Tunnel::setStatus(TunnelStatus status)
{
    state_.status = status;
    if (status == TunnelStatus::connected)
        state_.lastError.reset();
    else if (status == TunnelStatus::disconnecting)
        limit_ = Clock::shared().after(stopLimit, [this] { lose("The tunnel's extension didn't stop"); });
    changed_(state_);
}

void Tunnel::lose(const QString &why)
{
    extension_.reset();
    if (!isDown())
        finish(VPNError(VPNError::extensionLost, why));
}

void Tunnel::finish(const std::optional<VPNError> &error)
{
    limit_ = Clock::shared().after(idleLife, [this] { extension_.reset(); });
    // A refusal for the person's wish says less than what ended the tunnel before it.
    if (error && error->waitsFor && state_.lastError)
        state_.lastError->waitsFor = error->waitsFor;
    else
        state_.lastError = error;
    state_.deviceName.clear();
    state_.networkSettings.reset();
    setStatus(TunnelStatus::disconnected);
    for (const auto &[question, reply] : std::exchange(questions_, {}))
        reply(answerWhenDown(state_.profile));
    if (next_)
        beginNext();
}

VPNAnswer Tunnel::answerWhenDown(const QString &profile) const
{
    return {.error = VPNError(VPNError::connectionFailed, "No tunnel is up"),
            .traffic = profile == state_.profile ? lastTraffic_ : std::nullopt};
}
