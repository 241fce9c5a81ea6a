#include "TAVIONE/account/QRCodeGeneratorModel.h"

#include "Platform/tasks/Timing.h"
#include "Platform/texts/Format.h"
#include "TAVICore/account/AccountMergeAPI.h"
#include "TAVICore/api/UserFacingError.h"

void QRCodeGeneratorModel::refreshCode()
{
    tasks_.endAll();
    code_.reset();
    errorMessage_.clear();
    Q_EMIT changed();
    tasks_.start(generateCode());
}

Task<> QRCodeGeneratorModel::generateCode()
{
    try {
        code_ = co_await api::generateMergeQR();
        // A new code is good, whatever this computer's clock says.
        if (secondsRemaining() <= 0)
            code_->expiresAt.reset();
    } catch (...) {
        errorMessage_ = UserFacingError::message();
    }
    Q_EMIT changed();
    while (secondsRemaining() > 0 && co_await sleep(1s))
        Q_EMIT changed();
}

std::optional<qint64> QRCodeGeneratorModel::secondsRemaining() const
{
    if (!code_ || !code_->expiresAt)
        return std::nullopt;
    return Clock::shared().date().secsTo(*code_->expiresAt);
}

QRCodeGeneratorModel::Life QRCodeGeneratorModel::life() const
{
    const auto left = secondsRemaining();
    return !left ? Unknown : left > 300 ? Plenty : left > 60 ? Little : left > 0 ? LastMinute : Expired;
}

QString QRCodeGeneratorModel::timeLeft() const
{
    const qint64 left = std::max<qint64>(secondsRemaining().value_or(0), 0);
    return formatted(u"%d:%02d", left / 60, left % 60);
}
