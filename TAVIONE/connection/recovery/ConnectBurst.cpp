#include "TAVIONE/connection/recovery/ConnectBurst.h"

#include "TAVICore/catalogue/EntryWalk.h"
#include "TAVICore/tunnel/ZuriruFailRecord.h"

void ConnectBurst::beginAttempt(Origin by)
{
    origin = by;
    if (by == Origin::press || (connectAttemptNumber == 0 && by != Origin::followUp)) {
        isPressed = by == Origin::press;
        accountTrouble.reset();
    }
    attemptStartedAt = Clock::shared().now();
    ++connectAttemptNumber;
    cut.reset();
    if (series)
        ++series->steps;
}

void ConnectBurst::noteCut(Cut::By by, const std::optional<QString> &why, const std::source_location &caller)
{
    cut = {by, why, QString(caller.file_name()).section('/', -1) + ':' + QString::number(caller.line())};
}

std::optional<ZuriruFailRecord> ConnectBurst::failRecord() const
{
    const auto record = ZuriruFailRecord::last();
    return record && record->isStartRefusal() && record->at < attemptStartedAt.value_or(0) - 1 ? std::nullopt : record;
}

bool ConnectBurst::burstMayRetry(const std::optional<EntryWalk> &walk, int plannedAttempts) const
{
    if (series && series->hasHitCeiling())
        return false;
    return walk ? !walk->exhausted() : connectAttemptNumber < plannedAttempts;
}

void ConnectBurst::reset()
{
    connectAttemptNumber = 0;
    didFailoverThisBurst = isPressed = isForChannel = hasRefetchedEntries = false;
    serviceTrouble.reset();
    series.reset();
}
