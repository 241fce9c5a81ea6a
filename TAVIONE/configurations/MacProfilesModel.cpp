/*
 * Turns the configurations of a ConfigsViewModel into rows with finished texts, and runs the
 * import of pasted text. Each change in that model rebuilds all rows, so loading, measuring and
 * choosing need no update of their own here. An import is started apart from this object, which
 * only follows it to show the outcome.
 */
#include "TAVIONE/configurations/MacProfilesModel.h"

#include "Platform/texts/Texts.h"
#include "Platform/values/EnumTexts.h"
#include "TAVICore/api/UserFacingError.h"
#include "TAVIONE/configurations/ConfigImport.h"
#include "TAVIONE/connection/ServerConfig.h"
#include "TAVIONE/connection/config/StoredConfig.h"

MacProfilesModel::MacProfilesModel()
{
    connect(&configs_, &ConfigsViewModel::changed, this, &MacProfilesModel::rebuild);
    // The configurations hold texts already put into a language, so they must be loaded again;
    // rebuilding the rows alone would keep the old words.
    language_ = Texts::shared().language.observe([this](const QString &) { reload(); }, Published<QString>::SkipFirst);
}

void MacProfilesModel::rebuild()
{
    QList<RowList::Row> rows;
    for (const auto &config : configs_.configs()) {
        ProfileRow row{.id = config.id,
                       .name = config.name,
                       .isChosen = config.id == chosenSourceId(),
                       .canBeChosen = config.canBeChosen(),
                       .canMeasure = !config.protocols.isEmpty(),
                       .isDeletable = config.isDeletable};
        QStringList lines = QStringList{config.serverType} + config.features;
        for (const auto &protocol : config.protocols) {
            lines << protocol.name;
            // No entry means not measured, and the text stays empty. An entry of -1 reads as no
            // answer, 35 as a latency.
            if (const auto ms = configs_.pingResults().find(protocol.id); ms != configs_.pingResults().end())
                row.latency = *ms < 0 ? localized("configs_no_answer") : localized("configs_latency", *ms);
        }
        // An empty part would leave a stray dot between its neighbours.
        lines.removeAll(QString());
        row.detail = lines.join(" · ");
        rows << RowList::Row{row.id, QVariant::fromValue(row)};
    }
    rows_.set(rows);
    Q_EMIT changed();
}

QString MacProfilesModel::errorMessage() const
{
    return configs_.hasError() ? localized("configs_none_found") : QString();
}

QString MacProfilesModel::trafficToday() const
{
    return configs_.usageStats() ? configs_.usageStats()->todayVolumeFormatted() : QString();
}

QString MacProfilesModel::trafficInAll() const
{
    return configs_.usageStats() ? configs_.usageStats()->totalVolumeFormatted() : QString();
}

void MacProfilesModel::setOnScreen(bool onScreen)
{
    configs_.setObserving(onScreen);
    if (onScreen)
        reload();
}

void MacProfilesModel::choose(const QString &id)
{
    const auto row = std::ranges::find(configs_.configs(), id, &VPNConfig::id);
    // The id comes from the screen, so a row that has gone meanwhile, or can't be chosen, is
    // ignored.
    if (row != configs_.configs().end() && row->canBeChosen())
        configs_.selectProtocol(textOf(VPNProtocolType::trusttunnel), id);
}

void MacProfilesModel::importPasted()
{
    if (!canImport())
        return;
    // Set before the start, so canImport refuses a second press.
    isImporting_ = true;
    importError_.clear();
    // The import itself goes on when the window is closed.
    tasks_.start(follow(start(importSubscription(pasted_))));
    Q_EMIT changed();
}

Task<> MacProfilesModel::follow(Task<> import)
{
    try {
        co_await import;
        // The text is cleared after a success, but stays after an error so that it can be
        // corrected.
        pasted_.clear();
        reload();
    } catch (const ConfigImportError &error) {
        importError_ = error.errorDescription();
    } catch (const TaskCancelled &) {
        // The account changed during the import: no message is shown, and the text is dropped.
        pasted_.clear();
    } catch (const std::exception &) {
        importError_ = UserFacingError::message();
    }
    isImporting_ = false;
    Q_EMIT changed();
}
