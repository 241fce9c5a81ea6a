/*
 * Carries a tunnel from its start order to the final report. start() sets off the provider's start
 * and run(), which waits in turn for that start, for stopping_ and for the provider's stop, and
 * then calls end(). stop() only changes the status, settles stopping_ and cancels a start that is
 * still going on; run() does the rest. cancel() takes the same way, with an error for the final
 * report.
 */
#include "Platform/tunnel/ExtensionHost.h"

ExtensionHost::ExtensionHost(const MakeProvider &makeProvider, std::function<void(const ExtensionReport &)> report)
    : report_(std::move(report)), provider_(makeProvider(*this))
{
}

// An order with any other operation is dropped without an answer. Messages and traffic questions
// reach the provider whatever the tunnel's state.
void ExtensionHost::receive(const ExtensionOrder &order)
{
    using Operation = VPNRequest::Operation;
    const auto &request = order.request;
    if (request.operation == Operation::start)
        start(order);
    else if (request.operation == Operation::stop)
        stop(StopReason(request.reason));
    else if (request.operation == Operation::sendMessage)
        tasks_.start(answerMessage(order.question, QByteArray::fromBase64(request.message.toLatin1())));
    else if (request.operation == Operation::traffic)
        report_({.question = order.question, .answer = {.traffic = provider_->traffic()}});
}

void ExtensionHost::setAsleep(bool isAsleep)
{
    // Sleep is passed on only while the tunnel is active, but waking whenever sleep was, even if
    // the tunnel has ended meanwhile.
    if (isAsleep == isAsleep_ || (isAsleep && !isActive(status_)))
        return;
    isAsleep_ = isAsleep;
    if (isAsleep)
        provider_->sleep();
    else
        provider_->wake();
}

void ExtensionHost::cancel(std::optional<VPNError> error)
{
    if (!isActive(status_))
        return;
    error_ = std::move(error);
    stop(StopReason::providerFailed);
}

void ExtensionHost::setReasserting(bool isReasserting)
{
    // Kept in any state: when it is set during a start, run() applies it once the tunnel is
    // connected.
    isReasserting_ = isReasserting;
    if (status_ == TunnelStatus::connected || status_ == TunnelStatus::reasserting)
        setStatus(isReasserting ? TunnelStatus::reasserting : TunnelStatus::connected);
}

void ExtensionHost::setNetworkSettings(std::optional<NetworkSettings> settings)
{
    networkSettings_ = std::move(settings);
    if (isActive(status_))
        reportState();
}

void ExtensionHost::start(const ExtensionOrder &order)
{
    profile_ = order.profile;
    // Set without setStatus(), so this step sends no report.
    status_ = TunnelStatus::connecting;
    error_.reset();
    networkSettings_.reset();
    isReasserting_ = false;
    // The old promise may still hold the reason of the last stop, which would end the new tunnel
    // at once.
    stopping_ = {};
    starting_ = runTask([this, options = order.request.options] { return provider_->start(options); });
    tasks_.start(starting_);
    tasks_.start(run());
}

void ExtensionHost::stop(StopReason reason)
{
    if (!isActive(status_))
        return;
    setStatus(TunnelStatus::disconnecting);
    // Settled before the start is cancelled, because run() tells an ordered cancellation from a
    // failure by it.
    stopping_.finish(reason);
    if (!starting_.isDone())
        starting_.cancel();
}

Task<> ExtensionHost::run()
{
    try {
        co_await starting_;
    } catch (...) {
        const auto error = std::current_exception();
        // A cancelled start after a stop order goes on to the provider's stop below. Any other
        // error ends here without one, and an error given to cancel() takes precedence over it.
        if (!stopping_.isDone() || !errorAs<TaskCancelled>(error)) {
            error_ = error_.value_or(VPNError::from(error));
            co_return end({});
        }
    }
    // A start may succeed although a stop has come meanwhile; then "connected" must not be
    // reported.
    if (!stopping_.isDone()) {
        setStatus(TunnelStatus::connected);
        setReasserting(isReasserting_);
    }
    const auto reason = co_await stopping_;
    // Read before the provider stops, for the final report.
    const auto traffic = provider_->traffic();
    try {
        // An error here must not keep end() from reporting "disconnected".
        co_await provider_->stop(reason);
    } catch (...) {
        tasks::logUnseenError(std::current_exception());
    }
    end({.traffic = traffic});
}

// Reports in each case: a reply, an error, or neither when the provider returns nothing.
Task<> ExtensionHost::answerMessage(int question, QByteArray message)
{
    VPNAnswer answer;
    try {
        if (const auto reply = co_await provider_->handleMessage(message))
            answer.reply = QString::fromLatin1(reply->toBase64());
    } catch (...) {
        answer.error = VPNError::from(std::current_exception());
    }
    report_({.question = question, .answer = answer});
}

void ExtensionHost::setStatus(TunnelStatus status)
{
    if (std::exchange(status_, status) != status)
        reportState();
}

void ExtensionHost::reportState()
{
    report_(
        {TunnelState{.status = status_, .deviceName = provider_->deviceName(), .networkSettings = networkSettings_}});
}

void ExtensionHost::end(const VPNAnswer &last)
{
    // Not by setStatus(), which would send a separate report without the error and the last
    // answer.
    status_ = TunnelStatus::disconnected;
    report_({.state = TunnelState{.status = status_, .lastError = error_}, .answer = last});
}
