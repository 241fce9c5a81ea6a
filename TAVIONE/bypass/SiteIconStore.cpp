/*
 * Looks for a site's icon in memory, then in the cache folder, then over the network, and
 * announces changes through changed(). request() marks the state before the load starts, so a
 * second request for the same key starts none; load() later fills in the state and the file. Typed
 * domains have their own task owner and key prefix, which lets purgeUserIcons() remove them and
 * leave the catalogue's icons alone.
 */
#include "TAVIONE/bypass/SiteIconStore.h"

#include "Platform/files/Files.h"
#include "Platform/tasks/Background.h"
#include "Platform/tasks/Timing.h"
#include "Platform/world/World.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/connection/BypassAPI.h"
#include "TAVIONE/bypass/OwnSiteIconFetcher.h"
#include "TAVIUIKit/display/Raster.h"

namespace {

constexpr auto ownIconLifetime = 7 * 24h;
constexpr auto restAfterFailure = 60s;
constexpr auto pauseBetweenAttempts = 4s;

QString folder()
{
    return Files::shared().cache() + "/site-icons/";
}

QString fileOf(QString key)
{
    static const QRegularExpression unsafe(R"([^\p{L}\p{M}\p{N}.-])");
    // A slash in a catalogue id becomes an underscore, which keeps the name a single path
    // component.
    return folder() + key.replace(unsafe, "_") + ".img";
}

QImage decoded(const QByteArray &bytes)
{
    return readRaster(bytes, OwnSiteIconFetcher::side);
}

struct Icon {
    QByteArray bytes;
    QImage image;
};

Task<Icon> fetch(SiteIconSource source)
{
    try {
        QByteArray bytes;
        if (source.siteId)
            bytes = (co_await api::fetchBypassSiteIcon(source.iconUrl)).value_or("");
        else
            bytes = co_await OwnSiteIconFetcher::fetchIcon(source.domain.toLower());
        co_return co_await runInBackground([bytes] { return Icon{bytes, decoded(bytes)}; });
    } catch (const APIError &) {
        co_return Icon();
    }
}

} // namespace

SiteIconStore &SiteIconStore::shared()
{
    return World::shared<SiteIconStore>();
}

void SiteIconStore::request(const SiteIconSource &source)
{
    const auto key = source.key();
    if (key.isEmpty())
        return;
    auto &state = states_[key];
    const bool isResting =
        state.failedAt && (!source.siteId || Clock::shared().uptime() - *state.failedAt < restAfterFailure);
    if (!state.image.isNull() || state.isLoading || isResting)
        return;

    state.image = decoded(Files::read(fileOf(key)).value_or(""));
    const auto age = Clock::shared().ageOf(Files::modified(fileOf(key)));
    // An outdated file is still shown: a typed domain's icon of eight days appears at once while a
    // new one loads. Catalogue files don't age, since a new icon address gives a new key.
    state.isLoading = state.image.isNull() || !(source.siteId || (age && *age < ownIconLifetime));
    if (state.isLoading)
        (source.siteId ? catalogueLoads_ : ownLoads_).start(load(source));
    Q_EMIT changed();
}

Task<> SiteIconStore::load(SiteIconSource source)
{
    auto icon = co_await fetch(source);
    if (icon.image.isNull() && source.siteId) {
        co_await sleep(pauseBetweenAttempts);
        icon = co_await fetch(source);
    }
    // Looked up again, because requests made during the waits may have added entries and moved
    // those in the hash.
    auto &state = states_[source.key()];
    state.isLoading = false;
    if (icon.image.isNull()) {
        state.failedAt = Clock::shared().uptime();
    } else {
        state = {icon.image};
        Files::makeFolder(folder());
        Files::replace(fileOf(source.key()), icon.bytes);
    }
    Q_EMIT changed();
}

void SiteIconStore::purgeUserIcons()
{
    // The loads end first, or one could write its icon back after the files are gone.
    ownLoads_.endAll();
    for (const auto &name : Files::list(folder())) {
        if (name.startsWith("own-") || name.startsWith("host-"))
            Files::remove(folder() + name);
    }
    states_.removeIf([](const auto &entry) { return entry.key().startsWith("own-"); });
    Q_EMIT changed();
}
