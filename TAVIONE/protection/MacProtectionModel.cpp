#include "TAVIONE/protection/MacProtectionModel.h"

#include "TAVICore/protection/DNSFilterEventSink.h"
#include "TAVICore/protection/DayKey.h"
#include "TAVIONE/connection/VPNManager.h"

MacProtectionModel::MacProtectionModel()
{
    status_ = VPNManager::shared().status.observe([this](const VPNStatus &) { look(); });
    // The tunnel's word lies in the shared defaults, which tell nobody of a change.
    connect(this, &ProtectionPageModel::shownChanged, this,
            [this] { looking_ = isShown() ? Clock::shared().every(5s, [this] { look(); }) : Timer(); });
}

QVariant MacProtectionModel::toast() const
{
    const auto &toast = protection.toast();
    return toast ? QVariantMap{{"title", toast->title}, {"domain", toast->domain}} : QVariant();
}

void MacProtectionModel::open(int route)
{
    // A double click opens one page.
    if (path_.endsWith(route))
        return;
    path_ << route;
    Q_EMIT pathChanged();
}

void MacProtectionModel::back()
{
    if (path_.isEmpty())
        return;
    path_.removeLast();
    Q_EMIT pathChanged();
}

void MacProtectionModel::makeRows()
{
    if (protection.state() || path_.isEmpty())
        return;
    path_.clear();
    Q_EMIT pathChanged();
}

void MacProtectionModel::comeBack()
{
    loadedOn_ = dayKey(Clock::shared().now());
    loadedFor_ = AccountEpoch();
    protection.load();
    look();
}

void MacProtectionModel::look()
{
    const bool isActive = DNSFilterEventSink::isFilterActive() != false;
    if (std::exchange(filterActive_, isActive) != isActive)
        Q_EMIT changed();
    if (isShown() && (loadedOn_ != dayKey(Clock::shared().now()) || !loadedFor_.isCurrent()))
        comeBack();
}
