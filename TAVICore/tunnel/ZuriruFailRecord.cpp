#include "TAVICore/tunnel/ZuriruFailRecord.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/time/Clock.h"
#include "TAVICore/brand/AppGroup.h"

namespace {

constexpr auto reasonKey = "vpnLastZuriruFailReason";
constexpr auto stageKey = "vpnLastZuriruFailStage";
constexpr auto textKey = "vpnLastZuriruFailText";
constexpr auto innerMsKey = "vpnLastZuriruFailInnerMs";
constexpr auto atKey = "vpnLastZuriruFailAt";

constexpr qsizetype longestText = 1000;

} // namespace

std::optional<ZuriruFailRecord> ZuriruFailRecord::last()
{
    auto &suite = AppGroup::defaults();
    const auto record = suite.transaction([&] {
        return ZuriruFailRecord{suite.get<QString>(reasonKey, "unknown"), suite.get<QString>(stageKey, "zuriru"),
                                suite.get<QString>(textKey, {}), suite.get<qint64>(innerMsKey), suite.get(atKey, 0.0)};
    });
    return record.at > 0 ? std::optional(record) : std::nullopt;
}

void ZuriruFailRecord::write(const QString &reason, const QString &stage, const QString &text,
                             std::optional<qint64> innerMs)
{
    auto &suite = AppGroup::defaults();
    suite.transaction([&] {
        suite.set(reasonKey, reason);
        suite.set(stageKey, stage);
        suite.set(textKey, text.left(longestText));
        suite.set(innerMsKey, innerMs);
        suite.set(atKey, Clock::shared().now());
    });
}

void ZuriruFailRecord::recordStartRefusal(const QString &gate, bool hasOptions, const QString &detail)
{
    QStringList words{"gate=" + gate, hasOptions ? "origin=app" : "origin=system"};
    if (!detail.isEmpty())
        words << detail;
    write("zuriru_start_fail", "start_" + gate, words.join(' '));
}

void ZuriruFailRecord::clear()
{
    AppGroup::defaults().removeAll({reasonKey, stageKey, textKey, innerMsKey, atKey});
}
