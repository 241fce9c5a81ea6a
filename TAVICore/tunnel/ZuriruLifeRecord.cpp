#include "TAVICore/tunnel/ZuriruLifeRecord.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/time/Clock.h"
#include "TAVICore/brand/AppGroup.h"

namespace {

constexpr auto startedAtKey = "zuriru.life.startedAt";
constexpr auto closedKey = "zuriru.life.closedCleanly";
constexpr auto stopReasonKey = "zuriru.life.lastStopReason";
constexpr auto deathsKey = "zuriru.life.unreportedDeaths";

} // namespace

void markZuriruStarted()
{
    auto &suite = AppGroup::defaults();
    suite.transaction([&] {
        if (suite.get(startedAtKey, 0.0) > 0 && !suite.get(closedKey, false))
            suite.set(deathsKey, suite.get<qint64>(deathsKey, 0) + 1);
        suite.set(startedAtKey, Clock::shared().now());
        suite.set(closedKey, false);
    });
}

void markZuriruStopped(std::optional<int> reason)
{
    auto &suite = AppGroup::defaults();
    suite.transaction([&] {
        suite.set(closedKey, true);
        suite.set(stopReasonKey, reason ? QString::number(*reason) : QVariant());
    });
}

std::optional<QString> lastCleanStopReason()
{
    const auto &suite = AppGroup::defaults();
    return suite.get(closedKey, false) ? suite.get<QString>(stopReasonKey) : std::nullopt;
}

QString stopReasonName(const QString &number)
{
    static const QHash<QString, QString> names{{"1", "userInitiated"},
                                               {"3", "noNetworkAvailable"},
                                               {"4", "unrecoverableNetworkChange"},
                                               {"5", "providerDisabled"},
                                               {"8", "idleTimeout"},
                                               {"9", "configurationDisabled"},
                                               {"10", "configurationRemoved"},
                                               {"11", "superceded"},
                                               {"12", "userLogout"},
                                               {"13", "userSwitch"},
                                               {"14", "connectionFailed"},
                                               {"15", "sleep"},
                                               {"16", "appUpdate"}};
    return names.value(number, number);
}

UnreportedDeaths takeUnreportedZuriruDeaths()
{
    auto &suite = AppGroup::defaults();
    return suite.transaction([&]() -> UnreportedDeaths {
        const auto count = suite.get<qint64>(deathsKey, 0);
        if (count <= 0)
            return {};
        suite.set(deathsKey, 0);
        return {count, suite.get<QString>(stopReasonKey)};
    });
}
