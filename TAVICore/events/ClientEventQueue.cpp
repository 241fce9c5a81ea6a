/*
 * Keeps client events in a list that is mirrored to a JSON file, and uploads them in batches.
 * track() stamps an event, appends it, arranges a save and starts flush(), which removes events
 * after the upload has returned. The two share events_ and gone_, so that a batch on its way can
 * still be matched with a list that changed meanwhile.
 */
#include "TAVICore/events/ClientEventQueue.h"

#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/log/AppLogger.h"

static constexpr auto mostEvents = 1000;
static constexpr auto mostAtATime = 100;

static QString storeFile()
{
    return Files::shared().library() + "/client-events.json";
}

void ClientEventQueue::Event::fields(JsonFields &json)
{
    json(NAMED(event, reason, cred, state, result, detail, clientTs, clientElapsedMs, sessionId, build, seriesId));
    std::optional<QString> contextJSON;
    if (!context.isEmpty())
        contextJSON = QString::fromUtf8(printJson(context));
    // When reading, this call fills contextJSON from the file, and the text is parsed below;
    // unreadable text gives an empty context.
    json("contextJSON", contextJSON);
    if (json.isReading() && contextJSON)
        context = tryDecode<QJsonObject>(contextJSON->toUtf8()).value_or(QJsonObject());
}

ClientEventQueue::ClientEventQueue() : sessionId_(QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper())
{
    if (const auto stored = Files::read(storeFile()))
        events_ = tryDecodeEntries<Event>(*stored);
}

ClientEventQueue::~ClientEventQueue()
{
    if (isUnsaved_)
        persistNow();
}

ClientEventQueue &ClientEventQueue::shared()
{
    return World::shared<ClientEventQueue>();
}

void ClientEventQueue::track(Event event)
{
    if (!BrandConfig::current().telemetryEnabled)
        return;
    auto &clock = Clock::shared();
    if (!event.clientTs)
        event.clientTs = qRound64(clock.now() * 1000);
    event.clientElapsedMs = qint64((clock.uptime() - Program::shared().startedAt) / 1ms);
    event.sessionId = sessionId_;
    event.build = Program::shared().build;
    event.seriesId = seriesId;
    events_ << std::move(event);
    // The oldest event makes room. Counting it in gone_ keeps a running flush() from removing too
    // many.
    if (events_.size() > mostEvents) {
        events_.removeFirst();
        ++gone_;
    }
    // The first unsaved event starts the timer and later ones don't put it off, so a burst is
    // saved a second after its start.
    if (!std::exchange(isUnsaved_, true))
        saving_ = clock.after(1s, [this] { persistNow(); });
    tasks_.start([this] { return flush(); });
}

Task<> ClientEventQueue::flush()
{
    // One loop at a time is enough: it runs until the list is empty and so takes in events tracked
    // during an upload.
    if (isUploading_ || !upload)
        co_return;
    isUploading_ = true;
    const auto done = qScopeGuard([this] { isUploading_ = false; });
    while (!events_.isEmpty()) {
        const auto batch = events_.mid(0, mostAtATime);
        // The position where the batch ends, counted over all events that ever left. With gone_ 0
        // and a batch of 100 it is 100; if track() drops 30 during the upload, gone_ is 30 and 70
        // remain to be removed.
        const qint64 end = gone_ + batch.size();
        try {
            co_await upload(batch);
        } catch (const std::exception &error) {
            AppLogger::app.info("Client events wait for a better moment: %s", error.what());
            co_return;
        }
        const auto taken = std::max<qint64>(end - gone_, 0);
        events_.remove(0, taken);
        gone_ += taken;
        persistNow();
    }
}

bool ClientEventQueue::persistNow()
{
    isUnsaved_ = false;
    saving_.stop();
    const bool stored = Files::replace(storeFile(), encode(events_));
    if (!stored)
        AppLogger::app.error("Client events could not be stored");
    return stored;
}
