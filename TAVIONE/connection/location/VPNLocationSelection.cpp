// Which location is chosen: how a pick is recorded, told to the service, taken back and repaired.

#include "Platform/defaults/Defaults.h"
#include "Platform/tasks/Timing.h"
#include "Platform/values/Messages.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/catalogue/CatalogueAPI.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/connection/VPNAssignment.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/shell/CachedUserRole.h"

static constexpr auto selectedKey = "vpn_selected_group";
static constexpr auto explicitKey = "vpn_selected_group_explicit";
static constexpr auto pickAtKey = "vpn_last_explicit_pick_at";
static constexpr auto closedKey = "vpn_selected_group_closed";
/// Present from a pick on until the service has taken it.
static constexpr auto untoldKey = "vpn_selected_group_untold";

static bool isExplicit()
{
    return Defaults::standard().get(explicitKey, false);
}

/// Whether the location itself is out of service. A reason that lies with the person or this program calls for no
/// other location.
static bool isUnselectableForNodeState(const VPNLocation &location)
{
    static const QStringList nodeStates{"maintenance", "disabled", "overload", "overloaded", "temporarily_unavailable",
                                        "full"};
    // The service's own flag decides if it sent one; the list of reasons is only the fallback.
    // Without the flag, "full" on an unselectable location gives true, an unknown reason false. A
    // location whose isSelectable is missing never counts here.
    return location.isSelectable == false
        && location.unselectableIsNodeState.value_or(nodeStates.contains(location.unselectableReason.value_or("")));
}

/// The code of an error by which the service forbids the pick.
static std::optional<QString> refusalIn(const std::exception_ptr &thrown)
{
    const auto error = errorAs<APIError>(thrown);
    // A time-out or a server error is no refusal, so the callers keep the pick and tell it again
    // later.
    if (!error || (error->httpStatusCode != 403 && error->kind != APIError::DeviceLimitReached))
        return {};
    return error->serverCode.value_or("unknown").toLower();
}

void VPNLocationService::loadSelection()
{
    selectedGroup_ = Defaults::standard().get<QString>(selectedKey);
    if (const auto at = Defaults::standard().get(pickAtKey, 0.0); at > 0)
        lastExplicitPickAt_ = at;
    // The mark survives a restart, so a pick that the service hasn't taken is pending again.
    if (Defaults::standard().has(untoldKey))
        pendingExplicitAssert = explicitSelection();
}

/// Only the person's own pick outlives the process.
void VPNLocationService::choose(const Choice &choice)
{
    auto &defaults = Defaults::standard();
    defaults.set(selectedKey, choice.isExplicit ? choice.group : Group());
    defaults.set(explicitKey, choice.isExplicit);
    defaults.set(pickAtKey, choice.pickAt);
    lastExplicitPickAt_ = choice.pickAt;
    // Each new choice wipes the closed one, so leaveClosedChoice() has to read it before choose()
    // and write it afterwards.
    noteClosedChoice({});
    // Memory gets the group even when it isn't the person's own, while the store got an empty one
    // above.
    selectedGroup_ = choice.group;
    Q_EMIT changed();
}

VPNLocationService::Group VPNLocationService::explicitSelection() const
{
    // Empty both when nothing was picked and when the choice came about by itself; callers can't
    // tell the two apart here.
    return isExplicit() ? selectedGroup_.get() : Group();
}

VPNLocationService::Group VPNLocationService::closedChoice()
{
    return Defaults::standard().get<QString>(closedKey);
}

void VPNLocationService::noteClosedChoice(const Group &group)
{
    Defaults::standard().set(closedKey, group);
}

void VPNLocationService::recordSelection(const Group &group)
{
    // Picking the same location twice must not make it its own predecessor. With A chosen, a pick
    // of B and then C within one switch keeps A as the way back, and so does B picked twice.
    const bool isRepeated = isExplicit() && group == selectedGroup_.get();
    // Several picks in one switch all go back to what was before it.
    const bool keepsEarlier = selectionBeforeLastPick_ && LocationSwitchCoordinator::shared().isSwitching();
    if (!isRepeated && !keepsEarlier)
        selectionBeforeLastPick_ = Choice{selectedGroup_.get(), isExplicit(), lastExplicitPickAt_};
    choose({group, true, Clock::shared().now()});
    Defaults::standard().set(untoldKey, true);
}

void VPNLocationService::revertSelection(const QString &reason)
{
    // The exchange uses up the way back: a second revert without a new pick in between finds
    // nothing and clears the selection.
    auto earlier = std::exchange(selectionBeforeLastPick_, {}).value_or(Choice());
    earlier.isExplicit = earlier.isExplicit && earlier.group;
    // An earlier pick may still wait to be told.
    if (pendingExplicitAssert == selectedGroup_.get())
        pendingExplicitAssert.reset();
    choose(earlier);
    // With A still untold and B refused, pendingExplicitAssert holds A and not B, so the mark
    // stays and tellUntoldPick() can tell A later. The comparison above must precede choose(),
    // which replaces selectedGroup_.
    if (!pendingExplicitAssert)
        Defaults::standard().remove(untoldKey);
    AppLogger::vpn.info("Selection reverted to %s — %s", earlier.group.value_or("none"), reason);
}

VPNLocationService::Group VPNLocationService::rollbackAfterFailedSwitch()
{
    revertSelection("the new location's config did not arrive through the live tunnel");
    // The cached configs belong to the location that is chosen again, so they needn't count as
    // stale any more.
    configsStaleSinceLocationChange = false;
    pendingExplicitAssert.reset();
    return selectedGroup_.get();
}

void VPNLocationService::forgetChoice()
{
    // Forgotten first, so that no later revert can bring the old choice back.
    selectionBeforeLastPick_.reset();
    choose({});
    dropExplicitSelection();
}

void VPNLocationService::dropExplicitSelection()
{
    // selectedGroup_ keeps its value, but explicitSelection() reads the flag from the store and
    // answers empty from here on.
    Defaults::standard().removeAll({selectedKey, explicitKey, untoldKey});
    pendingExplicitAssert.reset();
    Q_EMIT changed();
}

std::optional<qint64> VPNLocationService::firstServerId(const Group &group) const
{
    // The first listed server stands for the whole location. One that isn't listed, or has no
    // servers, gives nothing, and the service is then told the group alone.
    const auto listed = location(group);
    return listed && !listed->serverIds.isEmpty() ? std::optional(listed->serverIds.first()) : std::nullopt;
}

Task<VPNLocationSelectResponse> VPNLocationService::tellService(Group group) const
{
    return withTimeout(8s, api::selectVPNLocation(firstServerId(group), group));
}

Task<> VPNLocationService::restoreServerSelection(Group group)
{
    try {
        co_await tellService(group);
        AppLogger::vpn.info("Server selection restored to %s", group.value_or("auto"));
    } catch (const std::exception &) {
        AppLogger::vpn.error("Restoring the server selection failed (non-fatal): %s", std::current_exception());
    }
}

// Answers false only when the service has refused the pick and it has been taken back. Without an
// untold pick, or while a switch is running, it answers true without asking.
Task<bool> VPNLocationService::tellUntoldPick()
{
    const auto pick = Defaults::standard().has(untoldKey) ? explicitSelection() : Group();
    if (!pick || LocationSwitchCoordinator::shared().isSwitching())
        co_return true;
    const AccountEpoch asked;
    std::exception_ptr error;
    try {
        co_await tellService(pick);
    } catch (const std::exception &) {
        error = std::current_exception();
        AppLogger::vpn.error("The service still doesn't know the pick of %s: %s", *pick, error);
    }
    // During the wait the account or the pick may have changed. The answer then concerns something
    // that is gone, and neither the mark nor the pending pick may be touched.
    if (!asked.isCurrent() || pick != explicitSelection())
        co_return true;
    if (takeBackIfRefused(error))
        co_return false;
    // An earlier pick that the service has never heard of is over too.
    pendingExplicitAssert = error ? pick : Group();
    if (!error)
        Defaults::standard().remove(untoldKey);
    co_return true;
}

/// Returns the code of the refusal, if it is one.
std::optional<QString> VPNLocationService::takeBackIfRefused(const std::exception_ptr &error)
{
    const auto reason = refusalIn(error);
    if (!reason)
        return {};
    AppLogger::vpn.info("selectLocation: refused by server (403 %s) — reverting the local choice", *reason);
    revertSelection("server refused with 403 " + *reason);
    // refusalIn() has lowered the case, so "ASSIGNED_BY_SYSTEM" matches as well. The message
    // follows the revert, so receivers find the earlier choice in place.
    if (reason == "assigned_by_system")
        post(VPNLocationAssignedBySystem{});
    tasks_.start(joinOrLoadLocations());
    return reason;
}

// Asks the service first and records the pick afterwards. A refusal takes the choice back; another
// failure, or a POST that was skipped, still records it but leaves it pending and answers
// unconfirmed; only a real answer gives accepted.
Task<LocationSelectOutcome> VPNLocationService::selectLocation(Group group, bool zuriruCarriesNothing)
{
    const auto id = firstServerId(group);
    AppLogger::vpn.info("selectLocation: group=%s locationId=%s locations.count=%ld", group.value_or("nil"),
                        id ? QString::number(*id) : "nil", locations_.size());
    const AccountEpoch asked;
    std::optional<VPNLocationSelectResponse> answer;
    std::exception_ptr error;
    try {
        if (zuriruCarriesNothing)
            AppLogger::vpn.error("selectLocation: tunnel carries nothing — POST skipped, /vpn/config will resync");
        else
            answer = co_await tellService(group);
    } catch (const std::exception &) {
        error = std::current_exception();
    }
    // Stands before anything is changed, so that a run that was called off, or one of a former
    // account, leaves the choice alone.
    if (co_await isCancelled() || !asked.isCurrent())
        throw TaskCancelled();

    if (const auto reason = takeBackIfRefused(error))
        co_return {.kind = LocationSelectOutcome::refused, .reason = *reason};
    if (error)
        AppLogger::vpn.error("selectLocation: API failed (non-fatal — /vpn/config will resync): %s", error);
    commitPick(group);
    pendingExplicitAssert = answer ? Group() : group;
    if (!answer)
        co_return {.kind = LocationSelectOutcome::unconfirmed};
    // Must come after commitPick(), because recordSelection() sets this mark anew.
    Defaults::standard().remove(untoldKey);

    AppLogger::vpn.info("selectLocation: API ok, needsReconnect=%d", answer->needsReconnect);
    try {
        // The 5 seconds cover both loads of reloadAfterPick(): if the running one takes 3, the new
        // one has 2 left, whatever its own limit. Running out doesn't matter to the result, since
        // the service has already taken the pick.
        co_await withTimeout(5s, reloadAfterPick());
    } catch (const TimedOut &) {
    }
    co_return {.kind = LocationSelectOutcome::accepted, .needsReconnect = answer->needsReconnect};
}

/// Lets a running load end first: it was asked before the pick, and must not answer last.
Task<> VPNLocationService::reloadAfterPick()
{
    if (inFlightLoad_ && !inFlightLoad_->isDone())
        co_await joinOrLoadLocations();
    co_await loadLocations(5s);
}

void VPNLocationService::commitPick(const Group &group)
{
    const auto previous = selectedGroup_.get();
    recordSelection(group);
    dropPendingAssignment("the person picked " + group.value_or("auto") + " explicitly");
    VPNManager::shared().entries().node.locationChanged();
    // The old configs stay in use as a fallback until the new ones arrive;
    // rollbackAfterFailedSwitch() lowers this flag again.
    configsStaleSinceLocationChange = true;
    AppLogger::vpn.info("Location changed %s → %s — cached configs marked STALE (kept until the new ones arrive)",
                        previous.value_or("nil"), group.value_or("nil"));
}

void VPNLocationService::dropPendingAssignment(const QString &reason)
{
    if (PendingAssignment::drop())
        AppLogger::vpn.info("Pending assignment dropped — %s", reason);
}

bool VPNLocationService::isUsable(const QString &group) const
{
    return std::ranges::any_of(locations_, [&](const VPNLocation &each) {
        // Tests whether isSelectable was sent, not whether it is true. If it was sent, only a
        // reason that lies with the location rules it out, so one refused to this person alone
        // still counts as usable. If not, active and healthy decide. An admin may use any listed
        // location.
        const bool works = each.isSelectable ? !isUnselectableForNodeState(each) : each.isActive && each.isHealthy;
        return each.group == group && (works || CachedUserRole::isAdmin());
    });
}

bool VPNLocationService::isOutOfService(const Group &group) const
{
    // A location that isn't listed is not out of service, although isUsable() answers false for it
    // too.
    return location(group) && !isUsable(*group);
}

void VPNLocationService::sanitizeSelection()
{
    // An empty list says nothing about the chosen location, so it must not cost the person their
    // choice.
    if (locations_.isEmpty() || !selectedGroup_.get())
        return;
    const auto selected = *selectedGroup_.get();
    // A pick 14 seconds old is left alone, one of 15 is examined. Without a recorded pick there is
    // no such grace.
    if (const auto age = Clock::shared().ageOf(lastExplicitPickAt_); age && *age < 15s) {
        AppLogger::vpn.info("sanitizeSelection: skipped — the person picked %s %lds ago", selected, qint64(*age / 1s));
        return;
    }
    if (isUsable(selected))
        return;

    const auto assigned = assignedLocation();
    // The assigned location goes before the default, unless it is out of service itself. A target
    // missing from the list is accepted below, as nothing is known against it.
    const auto target = assigned && !isUnselectableForNodeState(*assigned) ? assigned->group : defaultGroup_;
    const auto listed = location(target);
    if (!target || target == selected || (listed && isUnselectableForNodeState(*listed))) {
        AppLogger::vpn.error("VPNLocationService: saved selection '%s' is unusable and the server named no usable "
                             "default — clearing the selection, no reconnect",
                             selected);
        leaveClosedChoice({});
        return;
    }
    AppLogger::vpn.error("VPNLocationService: saved selection '%s' is unavailable, migrating to '%s'", selected,
                         *target);
    leaveClosedChoice(target);
    // A walk may have left that location long ago.
    const auto &vpn = VPNManager::shared();
    // If the entries name no current group, the tunnel is taken to be at the closed location and
    // is moved.
    if (vpn.flow().followsAccount() && vpn.entries().currentGroup().value_or(selected) == selected)
        tasks_.start(moveTunnel());
}

/// The person is told as soon as a tunnel is up elsewhere, unless the choice was not their own.
void VPNLocationService::leaveClosedChoice(const Group &next)
{
    // One that took the place of a closed choice may close too.
    const auto closed = isExplicit() ? selectedGroup_.get() : closedChoice();
    // If the person's A closes, B takes over and A is noted. If B closes too, it isn't explicit,
    // so the note still names A when C follows. The time of the pick is kept, as this is no new
    // one.
    choose({.group = next, .pickAt = lastExplicitPickAt_});
    noteClosedChoice(closed);
    if (const auto &vpn = VPNManager::shared(); vpn.status.get() == VPNStatus::connected && !vpn.isCheckingTraffic())
        vpn.entries().elsewhere.tellOfClosedChoice();
}

Task<> VPNLocationService::moveTunnel()
{
    auto &manager = VPNManager::shared();
    // Without an active tunnel there is nothing to reconnect, and only the entries are pointed at
    // the new choice.
    if (!manager.status->isActive())
        co_return manager.entries().pointAtChosenLocation();
    manager.recovery().stopBurst("location_switch");
    co_await manager.flow().reconnect("location_unusable", {.whileDown = []() -> Task<> { co_await sleep(2s); }});
}

void VPNLocationService::handleLocationChanged(const VPNLocationChanged &change)
{
    if (!change.location && !location(change.group))
        AppLogger::vpn.info("locationChanged arrived without a usable node name — list still refreshed");
    // The list is loaded whatever the message holds; the check above only decides about the log
    // line.
    tasks_.start(joinOrLoadLocations());
}

void VPNLocationService::noteServerMove(const QString &group) const
{
    AppLogger::vpn.info("The service moved the person to %s; the person is not told", group);
}
