#include "StatusWidget/views/VPNWidgetModel.h"

#include "Platform/texts/Texts.h"
#include "Platform/texts/Wording.h"
#include "Platform/values/Messages.h"
#include "StatusWidget/control/TunnelSwitch.h"
#include "StatusWidget/timeline/VPNTimeline.h"
#include "StatusWidget/views/WidgetPalette.h"
#include "TAVICore/brand/BrandNames.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVIWidgetCore/lookup/GeoProvider.h"
#include "TAVIWidgetCore/snapshot/WidgetLabels.h"

VPNWidgetModel::VPNWidgetModel() : timeline_(VPNTimeline::shared())
{
    connect(&timeline_, &VPNTimeline::changed, this, &VPNWidgetModel::update);
    update();
}

void VPNWidgetModel::update()
{
    if (auto &language = Texts::shared().language; language.get() != widgetLanguageCode())
        language = widgetLanguageCode();
    // The menu aligns its words by the application's direction.
    QGuiApplication::setLayoutDirection(Texts::shared().direction());
    readStatus();
    readPlace();
    Q_EMIT changed();
}

void VPNWidgetModel::readStatus()
{
    const WidgetPalette palette;
    const auto state = timeline_.state();
    isActive_ = state != WidgetState::disconnected;
    if (state == WidgetState::connected || !timeline_.canSwitch())
        startFailed_ = false;
    if (hasFailed()) {
        statusText_ = localized("vpn_error_occurred");
        statusColor_ = palette.failed;
    } else if (state == WidgetState::connected) {
        statusText_ = isSecondBrand() ? localized("proxy_connected") : localized("vpn_connected");
        statusColor_ = palette.connected;
    } else if (state == WidgetState::connecting) {
        statusText_ = isSecondBrand() ? localized("proxy_connecting") : localized("vpn_status_connecting");
        statusColor_ = palette.connecting;
    } else {
        statusText_ = isSecondBrand() ? localized("proxy_not_connected") : localized("vpn_disconnected");
        statusColor_ = palette.muted;
    }
}

void VPNWidgetModel::readPlace()
{
    const auto applied = timeline_.state() == WidgetState::connected ? appliedLocationLabel() : std::nullopt;
    const auto found = timeline_.geo();
    appliedName_ = applied ? applied->name : QString();
    flag_ = applied ? applied->flag : found ? found->flagEmoji() : QString();
    if (flag_.isEmpty())
        flag_ = "🌐";

    auto geo = found.value_or(GeoResult());
    // The lookup names countries in English.
    if (const auto name = regionName(geo.countryCode.value_or("")); !name.isEmpty() && widgetLanguageCode() != "en")
        geo.countryName = name;
    address_ = found ? geo.primaryIP() : QString();
    isp_ = geo.isp.value_or("");
    countryCode_ = geo.countryCode.value_or("");
    locationLine_ = geo.locationLine();
    if (found && locationLine_.isEmpty())
        locationLine_ = geo.countryCode.value_or(localized("widget_unknown_location"));
    if (geo.countryName.value_or("").isEmpty())
        geo.countryName = geo.countryCode;
    shortLocation_ = geo.locationLine();
}

bool VPNWidgetModel::isLookingUp() const
{
    return timeline_.isLookingUp();
}

bool VPNWidgetModel::canLookUp()
{
    return GeoProvider::isAnyEnabled();
}

bool VPNWidgetModel::offersRefresh() const
{
    return address_.isEmpty() && !timeline_.expectsPlace() && canLookUp();
}

QString VPNWidgetModel::brandTitle() const
{
    return ::brandTitle();
}

QString VPNWidgetModel::buttonText() const
{
    if (!timeline_.canSwitch())
        return localized("widget_open_application");
    return isActive_ ? localized("disconnect") : localized("connect");
}

QString VPNWidgetModel::buttonSymbol() const
{
    if (!timeline_.canSwitch())
        return "arrow.up.forward.app.fill";
    return isActive_ ? "stop.circle.fill" : "power.circle.fill";
}

void VPNWidgetModel::press()
{
    if (!timeline_.canSwitch())
        return openApplication();
    start_.endAll();
    startFailed_ = false;
    if (isActive_)
        tasks_.start(TunnelSwitch::set(false));
    else
        start_.start(switchOn());
    update();
}

Task<> VPNWidgetModel::switchOn()
{
    const auto outcome = co_await TunnelSwitch::set(true);
    const bool isUp = outcome != TunnelSwitch::failed && co_await TunnelSwitch::reaches(true);
    // A start that the person has called off in the application has not failed.
    startFailed_ = outcome == TunnelSwitch::failed || (!isUp && !DesiredState::isSwitchedOff());
    update();
}

void VPNWidgetModel::refresh()
{
    timeline_.refresh();
}

void VPNWidgetModel::openApplication()
{
    post(ApplicationWanted{});
}
