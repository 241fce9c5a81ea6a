/*
 * Logs an anomaly as one error line with its fields appended as " key=value" in key order, then
 * passes it to the sink if one is set.
 */
#include "TAVICore/events/AnomalyReporter.h"

#include "Platform/world/World.h"
#include "TAVICore/log/AppLogger.h"

AnomalyReporter &AnomalyReporter::shared()
{
    return World::shared<AnomalyReporter>();
}

void AnomalyReporter::report(const QString &name, const Fields &fields)
{
    QString list;
    for (const auto &[key, value] : fields.asKeyValueRange())
        list += " " + key + "=" + value;
    AppLogger::auth.error("ANOMALY %s%s", name, list);
    if (const auto sink = shared().sink)
        sink(name, fields);
}
