#include "TAVIWidgetCore/snapshot/WidgetLabels.h"

#include "Platform/defaults/Defaults.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/TunnelRecords.h"

namespace {

constexpr auto languageKey = "tavi.widget.language";
constexpr auto namesKey = "vpnLocationDisplayNames";
constexpr auto flagsKey = "vpnLocationFlags";

QString label(const char *key, const QString &group)
{
    const auto value = AppGroup::defaults().get(key, QVariantMap()).value(group);
    return value.typeId() == QMetaType::QString ? value.toString() : QString();
}

} // namespace

void setWidgetLanguageCode(const QString &code)
{
    AppGroup::defaults().set(languageKey, code);
}

QString widgetLanguageCode()
{
    return AppGroup::defaults().get<QString>(languageKey, LocalizationManager::systemLanguageCode());
}

void setLocationLabels(const QVariantMap &names, const QVariantMap &flags)
{
    AppGroup::defaults().set(namesKey, names);
    AppGroup::defaults().set(flagsKey, flags);
}

LocationLabel locationLabel(const QString &group)
{
    return {label(namesKey, group), label(flagsKey, group)};
}

std::optional<LocationLabel> appliedLocationLabel()
{
    auto applied = AppliedNode::group().trimmed();
    if (applied.isEmpty())
        applied = AppliedNode::host().trimmed();
    if (applied.isEmpty() || isServiceChannelUp())
        return std::nullopt;

    const auto group = applied.contains('.') ? HostGroupMap::stored().value(applied.toLower()) : applied;
    if (group.isEmpty())
        return LocationLabel{applied.split('.', Qt::SkipEmptyParts).value(0, applied)};
    const auto [name, flag] = locationLabel(group);
    return LocationLabel{name.isEmpty() ? group : name, flag};
}
