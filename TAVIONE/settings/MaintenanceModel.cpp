/*
 * Shows the page how the jobs of Maintenance stand. The running flags are read straight from
 * there, while the results arrive as messages and are turned into a text or a flag kept here.
 * Since the jobs can outlast this object, a new one picks up a running job through the flags.
 */
#include "TAVIONE/settings/MaintenanceModel.h"

#include "Platform/texts/Texts.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/messages/NoticeGroup.h"
#include "TAVIONE/settings/Maintenance.h"

// Updated 0 gives the failure text, 3 with none failed the counted text, and 2 with 1 failed the
// text that names both numbers.
static QString textOf(const Maintenance::SourcesUpdated &count)
{
    if (count.updated == 0)
        return localized("update_failed");
    return count.failed == 0 ? localizedCount("updated_configs", count.updated)
                             : localized("updated_configs_failed", count.updated, count.failed);
}

MaintenanceModel::MaintenanceModel()
{
    const auto show = [this](bool) { Q_EMIT changed(); };
    observations_.push_back(Maintenance::shared().isUpdatingServers.observe(show));
    observations_.push_back(Maintenance::shared().isRepairing.observe(show));
    observations_.push_back(Texts::shared().language.observe(
        [this](const QString &) {
            // The message is kept as finished text in the old language and its counts are gone, so
            // it is cleared rather than translated.
            serverUpdateMessage_.clear();
            Q_EMIT changed();
        },
        Published<QString>::SkipFirst));
    observations_.push_back(observe<Maintenance::SourcesUpdated>([this](const Maintenance::SourcesUpdated &count) {
        serverUpdateMessage_ = textOf(count);
        Q_EMIT changed();
    }));
    observations_.push_back(observe<Maintenance::RepairEnded>([this](const Maintenance::RepairEnded &end) {
        // A failure has two forms: while the recovery is still busy there is just an alert, and
        // once it is idle the problem is shown, provided the notice gate for network notices lets
        // it through.
        if (end.hasWorked)
            repairAlert_ = localized("settings_repair_success");
        else if (!VPNManager::shared().recovery().isIdle())
            repairAlert_ = localized("settings_repair_failed");
        else
            showRepairProblem_ = passesNoticeGate(NoticeGroup::network);
        Q_EMIT changed();
    }));
}

bool MaintenanceModel::isUpdatingServers()
{
    return Maintenance::shared().isUpdatingServers;
}

bool MaintenanceModel::isRepairing()
{
    return Maintenance::shared().isRepairing;
}

void MaintenanceModel::updateServers()
{
    // Removes the last result, so that it does not stand beside the new run.
    serverUpdateMessage_.clear();
    Maintenance::shared().updateServers();
}

void MaintenanceModel::runRepair()
{
    Maintenance::shared().repair();
}
