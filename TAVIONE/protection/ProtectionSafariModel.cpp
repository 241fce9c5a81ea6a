/*
 * Turns the state of the shared SafariBlockerModel into the texts and rows of the content
 * blocker's page, and keeps no blocker state of its own. Its change signal leads to update(),
 * while the title, detail and time are worked out anew when they are read. Two counts decide
 * between the texts: the lists that are on in the browser, and those of them that also block
 * something.
 */
#include "TAVIONE/protection/ProtectionSafariModel.h"

#include "Platform/texts/Texts.h"
#include "Platform/texts/Wording.h"
#include "TAVIONE/protection/ProtectionKindStyle.h"

ProtectionSafariModel::ProtectionSafariModel()
{
    connect(&safari_, &SafariBlockerModel::changed, this, [this] { update(); });
    // Makes the first rows without waiting for a signal from the blocker.
    makeRows();
}

int ProtectionSafariModel::countOn() const
{
    // The state is optional; comparing it with true counts a list that is still unknown as not on.
    const auto isOn = [this](auto blocker) { return safari_.isOn(blocker) == true; };
    return int(std::ranges::count_if(SafariContentRules::blockers, isOn));
}

int ProtectionSafariModel::countBlocking() const
{
    return int(std::ranges::count_if(SafariContentRules::blockers, [this](auto it) { return safari_.blocks(it); }));
}

QString ProtectionSafariModel::title() const
{
    return failed() ? localized("protection_sf_err_t") : localized("protection_sf_hero_t");
}

QString ProtectionSafariModel::detail() const
{
    if (failed())
        return localized("protection_sf_err_s");
    // With both lists on but the ads kind off in the protection, 1 is less than 2, so the status
    // line tells of the partial state before the text for both lists can be chosen.
    if (countBlocking() < countOn())
        return safari_.statusLine();
    return bothOn() ? localized("protection_sf_on_s") : localized("protection_sf_intro");
}

QString ProtectionSafariModel::updated() const
{
    const auto at = safari_.appliedAt();
    return at && countOn() > 0 ? localized("protection_sf_updated", dayAndTimeText(*at, Clock::shared().now()))
                               : QString();
}

void ProtectionSafariModel::makeRows()
{
    QList<RowList::Row> rows;
    for (const auto blocker : SafariContentRules::blockers) {
        // The blocker's number is also its DNS code. The category is taken without a check, so a
        // blocker added to the list needs a code that has one.
        const ProtectionKindStyle style(*categoryOfDnsCode(int(blocker)));
        const auto isOn = safari_.isOn(blocker);
        const bool isForAds = blocker == SafariBlockerModel::Blocker::ads;
        ProtectionBlockerRow row{int(blocker), style.color, style.icon,
                                 isForAds ? localized("protection_sf_list_ads") : localized("protection_sf_list_trk")};
        row.isOn = isOn == true;
        // Tests whether the state is known, not whether it is on.
        if (isOn)
            row.detail = row.isOn ? localized("protection_sf_on") : localized("protection_sf_off");
        rows.append({style.title, QVariant::fromValue(row)});
    }
    blockers_.set(rows);
}
