#include "TAVIONE/protection/ProtectionContentModel.h"

#include "Platform/texts/Texts.h"
#include "Platform/values/EnumTexts.h"
#include "TAVICore/protection/AddCount.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/protection/ProtectionFormat.h"
#include "TAVIONE/protection/ProtectionKindStyle.h"
#include "TAVIONE/protection/ProtectionWeekChart.h"

/// These have a card only where the service offers them.
static bool isExtra(DNSProtectionCategory kind)
{
    return kind > DNSProtectionCategory::adult;
}

/// The service's total, and what this device has counted today beyond the service's knowledge.
static qint64 totalOf(DNSProtectionCategory kind, const std::optional<DNSProtectionState> &state,
                      const QList<DNSProtectionDay> &days)
{
    qint64 total = 0;
    if (state) {
        addCount(total, state->total[kind]);
        addCount(total, std::max<qint64>(days.last().counts[kind], 0) - std::max<qint64>(state->today[kind], 0));
        return total;
    }
    for (const auto &day : days)
        addCount(total, day.counts[kind]);
    return total;
}

ProtectionContentModel::ProtectionContentModel()
{
    status_ = VPNManager::shared().status.observe([this](const VPNStatus &) { Q_EMIT changed(); });
    makeRows();
}

void ProtectionContentModel::setFilterActive(bool isActive)
{
    filterActive_ = isActive;
    Q_EMIT changed();
}

ProtectionContentModel::Phase ProtectionContentModel::phase() const
{
    if (!protection.state())
        return protection.lastError() && !protection.isLoading() ? Unreadable : Loading;
    if (!protection.isAvailable())
        return Unavailable;
    if (VPNManager::shared().status.get() != VPNStatus::connected && !protection.reapplying())
        return VpnOff;
    if (modes().isEmpty())
        return Off;
    return filterActive_ ? On : Failed;
}

QString ProtectionContentModel::title() const
{
    static constexpr std::array keys = {textKey("protection_loading"),           textKey("protection_unreadable"),
                                        textKey("protection_unavailable_title"), textKey("protection_vpn_title"),
                                        textKey("protection_fail_title"),        textKey("protection_off_title"),
                                        textKey("protection_on_title")};
    return localized(keys[phase()]);
}

QString ProtectionContentModel::detail() const
{
    switch (phase()) {
    case Loading:
        return {};
    case Unreadable:
        return *protection.lastError();
    case Unavailable:
        return localized("protection_unavailable_sub");
    case VpnOff:
        return localized("protection_vpn_sub");
    case Failed:
        return localized("protection_fail_sub");
    case Off:
        return localized("protection_off_sub");
    case On:
        return localized("protection_on_modes", listText(modes()));
    }
    Q_UNREACHABLE();
}

QStringList ProtectionContentModel::modes() const
{
    QStringList names;
    for (const auto kind : dnsProtectionCategories) {
        if (allowsExceptions(kind) ? protection.isOn(kind) : protection.isActive(kind))
            names << localized(ProtectionKindStyle(kind).shortTitle);
    }
    return names;
}

void ProtectionContentModel::makeRows()
{
    const auto days = protection.days();
    QList<RowList::Row> rows;
    for (const auto kind : dnsProtectionCategories) {
        const auto entry = protection.state() ? protection.state()->kind(kind) : std::nullopt;
        if (!isExtra(kind) || (entry && entry->active))
            rows.append({textOf(kind), QVariant::fromValue(rowOf(kind, days))});
    }
    categories_.set(rows);
    dayLabels_ = ProtectionWeekChart::dayLabels(int(days.size()));
}

ProtectionCategoryRow ProtectionContentModel::rowOf(DNSProtectionCategory kind,
                                                    const QList<DNSProtectionDay> &days) const
{
    const ProtectionKindStyle style(kind);
    ProtectionCategoryRow row{.kind = int(kind),
                              .color = style.color,
                              .symbol = style.icon,
                              .title = localized(style.title),
                              .detail = localized(style.sub),
                              .isOn = protection.isOn(kind),
                              .today = ProtectionFormat::count(days.last().counts[kind]),
                              .total = ProtectionFormat::count(totalOf(kind, protection.state(), days))};
    for (const auto &day : days)
        row.week << double(day.counts[kind]);
    if (allowsExceptions(kind) || !protection.state())
        return row;
    row.isPending = row.isOn && !protection.isActive(kind);
    if (row.isPending)
        row.detail = localized("protection_kids_pending");
    else if (!row.isOn)
        row.detail = localized("protection_kids_off");
    if (isExtra(kind) && !row.isOn)
        row.color = "textTertiary";
    return row;
}
