#include "TAVIONE/connection/entries/TunnelElsewhere.h"

#include "Platform/texts/Texts.h"
#include "Platform/values/Messages.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/traffic/TrafficWatch.h"
#include "TAVIONE/notifications/VPNEventNotifier.h"

QString TunnelElsewhere::Elsewhere::text() const
{
    const auto nameOf = [](const QString &group) {
        const auto location = VPNLocationService::shared().location(group);
        return location ? location->city : group;
    };
    return isClosed ? localized("vpn_notice_choice_closed_body", nameOf(chosen), nameOf(place))
                    : localized("vpn_notice_choice_missed_body", nameOf(chosen), nameOf(place));
}

std::optional<TunnelElsewhere::Elsewhere> TunnelElsewhere::elsewhere() const
{
    const auto &locations = VPNLocationService::shared();
    const auto chosen = locations.explicitSelection();
    const auto place = manager_.entries().currentGroup();
    if (!chosen || !place || chosen->compare(*place, Qt::CaseInsensitive) == 0 || !manager_.flow().followsAccount())
        return std::nullopt;
    return Elsewhere{*chosen, *place, locations.location(*chosen) && !locations.isSelectable(*chosen)};
}

void TunnelElsewhere::cameUp(const Elsewhere &missed)
{
    const auto &entries = manager_.entries();
    if (entries.trial.hasTried(missed.chosen))
        post(ChoiceMissed{missed.text()});
    else if (!entries.trial.isGoingBack && entries.currentEntriesBlock())
        tasks_.start(goBackUnlessDead(missed.chosen, manager_.flow().connectGeneration()));
}

void TunnelElsewhere::tunnelStood()
{
    auto &trial = manager_.entries().trial;
    auto &locations = VPNLocationService::shared();
    if (const auto missed = elsewhere(); missed && trial.hasTried(missed->chosen)) {
        AppLogger::vpn.info("The tunnel stands in %s instead of the chosen %s — the choice is dropped", missed->place,
                            missed->chosen);
        VPNEventNotifier::notifyChoiceMissed(missed->text());
        locations.dropExplicitSelection();
    } else {
        tellOfClosedChoice();
    }
    trial = {};
}

void TunnelElsewhere::tellOfClosedChoice()
{
    const auto closed = VPNLocationService::shared().closedChoice();
    if (closed && manager_.flow().followsAccount() && closed != manager_.entries().currentGroup())
        tellClosed(*closed);
}

void TunnelElsewhere::tellClosed(const QString &group)
{
    VPNLocationService::shared().noteClosedChoice({});
    const auto host = manager_.lastAppliedZuriruHost().value_or("");
    const auto text = Elsewhere{group, manager_.entries().currentGroup().value_or(host), true}.text();
    post(ChoiceMissed{text});
    VPNEventNotifier::notifyChoiceMissed(text);
}

Task<> TunnelElsewhere::goBackUnlessDead(QString group, int generation)
{
    auto &entries = manager_.entries();
    const auto pick = latestPick();
    const auto verdict = co_await entries.scout.probeLocationFromZuriru(group, EntryWalk::PickedViaRu);
    if (pick != latestPick() || !manager_.traffic().isStillUp(generation))
        co_return;
    if (const auto missed = elsewhere(); missed && verdict == EntryScout::Verdict::Dead) {
        entries.trial.noteTried(group);
        post(ChoiceMissed{missed->text()});
        co_return;
    }
    AppLogger::vpn.info("The chosen %s was left without a fair try — going back", group);
    entries.trial.isGoingBack = true;
    entries.setEntrySwitchInFlight(true);
    co_await manager_.flow().reconnect("chosen_location");
    entries.setEntrySwitchInFlight(false);
}
