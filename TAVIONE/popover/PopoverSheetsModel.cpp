/*
 * Picks the one sheet that the panel or window shows. The flags belong to the connection, network
 * and push permission parts, and the constructor observes them together with the device limit
 * refusal. Their changes run follow(), which clears the flags whose group is switched off, copies
 * the numbers of a new refusal and emits changed(), so that the view reads current() again.
 * dismiss() writes back to the same shared flags, so this model keeps no list of its own of the
 * sheets that are due.
 */
#include "TAVIONE/popover/PopoverSheetsModel.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/prompts/PushPermissionGate.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/restricted/RestrictedNetworkDetector.h"
#include "TAVIONE/messages/NoticeGroup.h"
#include "TAVIONE/popover/ConnectToggle.h"

namespace {

using Kind = PopoverSheetsModel::Kind;

/// A flag that asks for a sheet. The service can switch off those with a group.
struct Cause {
    Kind kind;
    // A reference to the owner's flag, so that follow() and dismiss() clear it at its source.
    Published<bool> &flag;
    // Empty for a cause that no group can switch off, as with the reminder.
    std::optional<NoticeGroup> group;
};

/// The most pressing first.
std::array<Cause, 5> causes()
{
    auto &vpn = VPNManager::shared();
    auto &network = RestrictedNetworkDetector::shared();
    return {{{Kind::PersonalConfig, vpn.showPersonalConfigSheet, NoticeGroup::vpn},
             {Kind::Connection, network.restrictedDetected, NoticeGroup::vpn},
             {Kind::Connection, vpn.showConnectFailedSheet, NoticeGroup::vpn},
             {Kind::NoInternet, network.noInternetDetected, NoticeGroup::network},
             {Kind::Reminder, PushPermissionGate::shared().shouldShowReminder, {}}}};
}

} // namespace

PopoverSheetsModel::PopoverSheetsModel()
{
    for (const auto &cause : causes())
        observations_.push_back(cause.flag.observe([this](bool) { follow(); }));
    observations_.push_back(VPNManager::shared().deviceLimitBlock.observe([this](const auto &) { follow(); }));
    observations_.push_back(Texts::shared().language.observe([this](const QString &) { Q_EMIT changed(); }));
}

void PopoverSheetsModel::follow()
{
    for (const auto &cause : causes()) {
        // A cleared flag fails the first test, so a later run does not ask the gate about it
        // again.
        if (cause.flag && cause.group && !passesNoticeGate(*cause.group, "problem sheet"))
            cause.flag = false;
    }
    // The id is compared because the same refusal can still stand on a later run; copying it again
    // would undo the count that noteRemovedDevice() has lowered.
    if (const auto &block = VPNManager::shared().deviceLimitBlock.get(); block && block->id != deviceLimitId_) {
        deviceLimitId_ = block->id;
        deviceLimit_ = block->limit;
        deviceCount_ = block->current;
        hasRemovedDevice_ = false;
    }
    Q_EMIT changed();
}

QString PopoverSheetsModel::deviceLimitText() const
{
    // No refusal has come yet, or it named no usable limit: the text does without numbers.
    if (deviceLimit_ < 1)
        return localized("device_limit_message");
    // With a limit of 5 and 7 devices, the first removal leaves 6 and the usual text; the second
    // leaves 5 and the text for a freed place.
    return hasRemovedDevice_ && deviceCount_ <= deviceLimit_
        ? localizedCount("device_limit_body_freed", deviceCount_, deviceLimit_)
        : localizedCount("device_limit_body_format", deviceCount_, deviceLimit_);
}

void PopoverSheetsModel::noteRemovedDevice()
{
    deviceCount_ = std::max<qint64>(deviceCount_ - 1, 0);
    hasRemovedDevice_ = true;
    Q_EMIT changed();
}

Kind PopoverSheetsModel::current() const
{
    if (!isShown_)
        return Kind::None;
    // A refusal whose group is switched off is passed over here but not cleared.
    if (VPNManager::shared().deviceLimitBlock.get() && isAllowed(NoticeGroup::vpn))
        return Kind::DeviceLimit;
    for (const auto &cause : causes()) {
        if (cause.flag && (!cause.group || isAllowed(*cause.group)))
            return cause.kind;
    }
    return Kind::None;
}

void PopoverSheetsModel::dismiss(Kind kind)
{
    // A refusal that the person has not seen yet stays.
    auto &block = VPNManager::shared().deviceLimitBlock;
    if (kind == Kind::DeviceLimit && block.get() && block.get()->id == deviceLimitId_)
        block = std::nullopt;
    // No early end: Connection stands for two flags, and one left set would bring the sheet
    // straight back.
    for (const auto &cause : causes()) {
        if (cause.kind == kind)
            cause.flag = false;
    }
    Q_EMIT changed();
}

void PopoverSheetsModel::retry()
{
    ConnectToggle::shared().connectAgain();
}
