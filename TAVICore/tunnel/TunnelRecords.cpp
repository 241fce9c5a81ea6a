#include "TAVICore/tunnel/TunnelRecords.h"

#include "Platform/defaults/Defaults.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"

namespace {

constexpr auto pendingConfigKey = "vpnPendingAssignedConfig";
constexpr auto pendingSourceKey = "vpnPendingAssignedConfigSource";
constexpr auto pendingAtKey = "vpnPendingAssignedConfigAt";
constexpr auto pendingFailuresKey = "vpnPendingAssignedConfigFailures";

constexpr auto appliedHostKey = "vpnAppliedHost";
constexpr auto appliedPortKey = "vpnAppliedPort";
constexpr auto appliedGroupKey = "vpnAppliedGroup";
constexpr auto appliedGroupAtKey = "vpnAppliedGroupAt";
constexpr auto appliedHashKey = "vpnAppliedConfigHash";

constexpr auto hostGroupsKey = "vpnHostGroupMap";
constexpr auto importedSourceKey = "vpnImportedSource";
constexpr auto locationsVersionKey = "vpnServerLocationsVersion";

constexpr auto teardownAtKey = "vpnPlannedTeardownAt";
constexpr auto teardownUptimeKey = "vpnPlannedTeardownUptime";

constexpr auto armedKey = "vpnOnDemandArmed";
constexpr auto reconnectKey = "vpnAutoReconnect";

constexpr auto channelActiveKey = "bundleCredActive";
constexpr auto channelActivatedAtKey = "bundleActivatedAt";
constexpr auto channelSessionKey = "bundleSessionId";

Defaults &defaults()
{
    return AppGroup::defaults();
}

QString text(const char *key)
{
    return defaults().get(key, QString());
}

/// An empty text is stored as none.
void setText(const char *key, const QString &value)
{
    if (value != text(key))
        defaults().set(key, value.isEmpty() ? std::nullopt : std::optional(value));
}

} // namespace

std::optional<PendingAssignment> PendingAssignment::stored()
{
    const auto pending = defaults().transaction([] {
        return PendingAssignment{text(pendingConfigKey), defaults().get<QString>(pendingSourceKey),
                                 defaults().get(pendingAtKey, 0.0), defaults().get(pendingFailuresKey, 0)};
    });
    return pending.config.isEmpty() ? std::nullopt : std::optional(pending);
}

void PendingAssignment::store(const QString &config, const QString &source)
{
    defaults().transaction([&] {
        // A stamp of a clock that ran ahead would outdate all that is assigned until then.
        if (TunnelConfigFile::writtenByAppAt() > Clock::shared().now())
            TunnelConfigFile::noteWrittenByApp();
        defaults().set(pendingConfigKey, config);
        defaults().set(pendingSourceKey, source);
        defaults().set(pendingAtKey, Clock::shared().now());
        defaults().remove(pendingFailuresKey);
    });
}

int PendingAssignment::countAttempt()
{
    return defaults().transaction([] {
        const int failures = defaults().get(pendingFailuresKey, 0) + 1;
        defaults().set(pendingFailuresKey, failures);
        return failures;
    });
}

bool PendingAssignment::drop()
{
    return defaults().transaction([] {
        const bool wasThere = !text(pendingConfigKey).isEmpty();
        defaults().removeAll({pendingConfigKey, pendingAtKey, pendingSourceKey, pendingFailuresKey});
        return wasThere;
    });
}

bool PendingAssignment::dropIf(const QString &config)
{
    return defaults().transaction([&] { return text(pendingConfigKey) == config && drop(); });
}

bool PendingAssignment::isSpent() const
{
    return failures >= ClientPolicy::count("pendingAssignmentMaxFailures")
        || Clock::shared().now() - at > ClientPolicy::value("pendingAssignmentMaxAgeSec");
}

QString AppliedNode::host()
{
    return text(appliedHostKey);
}

void AppliedNode::setHost(const QString &host)
{
    setText(appliedHostKey, host);
}

std::optional<int> AppliedNode::port()
{
    return defaults().get<int>(appliedPortKey);
}

void AppliedNode::setPort(std::optional<int> port)
{
    defaults().set(appliedPortKey, port);
}

QString AppliedNode::group()
{
    return text(appliedGroupKey);
}

void AppliedNode::setGroup(const QString &group)
{
    defaults().transaction([&] {
        setText(appliedGroupKey, group);
        defaults().set(appliedGroupAtKey, Clock::shared().now());
    });
}

QString AppliedNode::hash()
{
    return text(appliedHashKey);
}

void AppliedNode::setHash(const QString &hash)
{
    setText(appliedHashKey, hash);
}

void AppliedNode::clear()
{
    defaults().removeAll({appliedHostKey, appliedPortKey, appliedGroupKey, appliedGroupAtKey, appliedHashKey});
}

QMap<QString, QString> HostGroupMap::stored()
{
    QMap<QString, QString> groups;
    const auto map = defaults().get(hostGroupsKey, QVariantMap());
    for (const auto &[host, group] : map.asKeyValueRange()) {
        if (group.typeId() != QMetaType::QString)
            return {};
        groups.insert(host, group.toString());
    }
    return groups;
}

void HostGroupMap::merge(const QMap<QString, QString> &groups)
{
    defaults().transaction([&] {
        QVariantMap merged;
        for (const auto &map : {stored(), groups}) {
            for (const auto &[host, group] : map.asKeyValueRange())
                merged.insert(host.toLower(), group);
        }
        defaults().set(hostGroupsKey, merged);
    });
}

QString mappedGroup(const QString &host)
{
    return HostGroupMap::stored().value(host.toLower(), host);
}

std::optional<QString> ImportedSource::stored()
{
    return defaults().get<QString>(importedSourceKey);
}

void ImportedSource::note(const std::optional<QString> &source)
{
    defaults().set(importedSourceKey, source);
}

QString ServerLocationsVersion::stored()
{
    return text(locationsVersionKey);
}

void ServerLocationsVersion::remember(const QString &version)
{
    setText(locationsVersionKey, version);
}

void PlannedTeardown::mark()
{
    defaults().transaction([] {
        defaults().set(teardownAtKey, Clock::shared().now());
        defaults().set(teardownUptimeKey, Clock::shared().uptime().count());
    });
}

bool PlannedTeardown::isYoungerThan(Seconds limit)
{
    const auto &clock = Clock::shared();
    const double at = defaults().get(teardownAtKey, 0.0);
    const Seconds uptime(defaults().get(teardownUptimeKey, 0.0));
    const Seconds age = uptime > 0s ? clock.uptime() - uptime : Seconds(clock.now() - at);
    return at > 0 && age >= 0s && age < limit;
}

void PlannedTeardown::clear()
{
    defaults().removeAll({teardownAtKey, teardownUptimeKey});
}

std::optional<bool> OnDemandArmed::stored()
{
    return defaults().get<bool>(armedKey);
}

void OnDemandArmed::note(bool armed)
{
    defaults().transaction([&] {
        defaults().set(armedKey, armed);
        defaults().set("vpnOnDemandArmedAt", Clock::shared().now());
    });
}

bool ReconnectSwitch::isOn()
{
    return defaults().get(reconnectKey, true);
}

void ReconnectSwitch::note(bool isOn)
{
    defaults().set(reconnectKey, isOn);
}

ServiceChannelMarks ServiceChannelMarks::stored()
{
    return {defaults().get(channelActiveKey, false), defaults().get(channelActivatedAtKey, 0.0),
            text(channelSessionKey)};
}

void ServiceChannelMarks::update(const std::function<void(ServiceChannelMarks &)> &change)
{
    defaults().transaction([&] {
        auto marks = stored();
        change(marks);
        defaults().set(channelActiveKey, marks.active);
        defaults().set(channelActivatedAtKey, marks.activatedAt > 0 ? std::optional(marks.activatedAt) : std::nullopt);
        setText(channelSessionKey, marks.sessionId);
    });
}

void ServiceChannelMarks::clear()
{
    update([](ServiceChannelMarks &marks) { marks = {}; });
}

QString ServiceChannelMarks::newSessionId()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
}
