/*
 * Turns the memory records that tunnel engines leave as JSON files into facts for a session's
 * report. Each mode's file is dropped unless it fits the session's start, and the latest started
 * of the rest supplies all the facts.
 */
#include "TAVIONE/connection/reports/XrayMemoryRecord.h"

#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVIONE/connection/reports/Facts.h"

JSON_FIELDS(XrayMemoryRecord, version, running, started, updated, samples, footprintMB, peakFootprintMB, minAvailableMB)

static std::optional<XrayMemoryRecord> recordOf(const QString &mode, const QDateTime &since)
{
    const auto path = AppGroup::file(mode + "_mem.json");
    const auto text = path ? Files::read(*path) : std::nullopt;
    const auto record = text ? tryDecode<XrayMemoryRecord>(*text, JsonDates::UtcText) : std::nullopt;
    // The last update must not precede the session, but the start may by up to 120 s: for a
    // session begun at 12:00:00, a record started at 11:58:30 and updated at 12:01:00 applies.
    const bool applies = record && record->samples > 0 && record->peakFootprintMB > 0 && record->updated >= since
        && record->started >= since.addSecs(-120);
    return applies ? record : std::nullopt;
}

QJsonObject memoryRecordFacts(double since)
{
    QJsonObject facts;
    std::optional<QDateTime> latest;
    for (const QString mode : {"xray", "tt"}) {
        const auto record = recordOf(mode, QDateTime::fromMSecsSinceEpoch(qint64(since * 1000)));
        // An empty `latest` compares as less than any date, so the first record found passes. On a
        // tie the earlier mode stays.
        if (!record || record->started <= latest)
            continue;
        latest = record->started;
        facts = {{"memMode", mode}, {"peakMB", toTenths(record->peakFootprintMB)}, {"memSamples", record->samples}};
        // A negative value leaves the fact out, while zero is reported.
        if (record->minAvailableMB >= 0)
            facts["minAvailMB"] = toTenths(record->minAvailableMB);
    }
    return facts;
}
