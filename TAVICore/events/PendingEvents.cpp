/*
 * Passes events on through one list in the app group's defaults. queueClientEvent() appends a
 * record made of strings; takePendingClientEvents() hands the list over and removes it within one
 * transaction.
 */
#include "TAVICore/events/PendingEvents.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/time/Clock.h"
#include "TAVICore/brand/AppGroup.h"

static constexpr auto queueKey = "vpnPendingClientEvents";

void queueClientEvent(const PendingEvent &event)
{
    QVariantMap record = {{"key", event.key},
                          {"at", QString::number(Clock::shared().now(), 'f', QLocale::FloatingPointShortest)}};
    // The test is for null, so an empty text that isn't null is recorded.
    for (const auto &[name, text] :
         {std::pair("reason", event.reason), {"result", event.result}, {"detail", event.detail}})
        if (!text.isNull())
            record.insert(name, text);
    if (!event.context.isEmpty())
        record.insert("ctx", QString::fromUtf8(encode(event.context)));
    AppGroup::defaults().update<QVariantList>(queueKey, [&](std::optional<QVariantList> queue) {
        auto events = queue.value_or(QVariantList()) + QVariantList{record};
        // With 50 records waiting, the new one makes 51 and the oldest falls out. The minimum is
        // needed because last() must not be asked for more than there is.
        return events.last(std::min<qsizetype>(events.size(), 50));
    });
}

void takePendingClientEvents(const std::function<void(const QList<QMap<QString, QString>> &)> &keep)
{
    auto &defaults = AppGroup::defaults();
    if (!defaults.has(queueKey))
        return;
    defaults.transaction([&] {
        QList<QMap<QString, QString>> events;
        for (const auto &record : defaults.get<QVariantList>(queueKey, {})) {
            QMap<QString, QString> event;
            for (const auto &[name, value] : record.toMap().asKeyValueRange())
                event.insert(name, value.toString());
            // A record without "key" is left out, and goes with the rest when the list is removed.
            if (event.contains("key"))
                events << event;
        }
        keep(events);
        // Comes after keep(), so that the records are still stored while it runs.
        defaults.remove(queueKey);
    });
}
