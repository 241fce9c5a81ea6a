/*
 * Keeps count of how often and since when an update was offered, as JSON under a single key in the
 * defaults. Callers load a record, change its fields and save it; isFrozen() and track() work on
 * the copy in hand.
 */
#include "TAVIONE/updates/PromptRecord.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "TAVICore/events/ClientEventQueue.h"

static constexpr auto promptRecordKey = "update_prompt_record_v1";
static constexpr auto postponementsToFreeze = 3;
static constexpr auto daysToFreeze = 5;

JSON_FIELDS(PromptRecord, version, laterCount, firstShownAt)

static qint64 wholeDaysSince(const QDateTime &moment)
{
    // The division drops the rest: 4 days and 23 hours give 4.
    return std::chrono::seconds(moment.secsTo(Clock::shared().date())) / 24h;
}

PromptRecord PromptRecord::load(const QString &version)
{
    // Missing or unreadable data gives no record, and thus a fresh one below.
    const auto stored = tryDecode<PromptRecord>(Defaults::standard().get(promptRecordKey, QByteArray()));
    return stored && stored->version == version ? *stored : PromptRecord{version};
}

void PromptRecord::save() const
{
    Defaults::standard().set(promptRecordKey, encode(*this));
}

bool PromptRecord::isFrozen() const
{
    // Both limits have to be reached, and a record that was never shown can't be frozen.
    return laterCount >= postponementsToFreeze && firstShownAt && wholeDaysSince(*firstShownAt) >= daysToFreeze;
}

void PromptRecord::track(const QString &event, const std::optional<QString> &state) const
{
    QJsonObject context{{"from", Program::shared().version}, {"to", version}, {"later", laterCount}};
    if (firstShownAt)
        context["days"] = wholeDaysSince(*firstShownAt);
    ClientEventQueue::shared().track({.event = event, .state = state, .detail = version, .context = context});
}
