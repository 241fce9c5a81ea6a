/*
 * Keeps the two content-blocker lists in step with the service's rules, the protection's settings
 * and the browser. refresh() fetches the rules and then queues rebuild(), which writes both files,
 * has the browser reload them and records the outcome through finish(). The payload file and the
 * defaults carry the state from one run to the next. Writing and reloading go through work_, so
 * they can't overlap, while refresh() runs outside that queue and waits for its parts in it.
 */
#include "TAVIONE/protection/SafariBlockerModel.h"

#include "Platform/blockers/ContentBlockers.h"
#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
#include "Platform/tasks/Background.h"
#include "Platform/texts/Texts.h"
#include "Platform/time/Clock.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/protection/ProtectionAPI.h"

namespace {

using Rules = SafariContentRules;
using TunnelRules = std::optional<DNSProtectionZuriruRules::Rules>;

constexpr auto etagKey = "safari.etag";
constexpr auto fetchedAtKey = "safari.fetchedAt";
constexpr auto appliedAtKey = "safari.appliedAt";
// The outcome of the last finish(), which failed() still reports after a restart.
constexpr auto failedKey = "safari.failed";
/// The lists were last written without the service's rules, and block nothing.
constexpr auto emptyKey = "safari.empty";
// What the lists were made of when the browser last took both; while it matches, an unforced
// rebuild has nothing to do.
constexpr auto signatureKey = "safari.signature";
constexpr auto freshFor = 6h;

bool isMainBrand()
{
    return BrandConfig::current().code == "tavi";
}

std::optional<double> storedMoment(const char *key)
{
    // The date counts in milliseconds: 1500 becomes 1.5 seconds.
    const auto date = AppGroup::defaults().get<QDateTime>(key);
    return date ? std::optional(double(date->toMSecsSinceEpoch()) / 1000) : std::nullopt;
}

QString word(bool flag)
{
    return flag ? "true" : "false";
}

/// Gives nothing for a file that is missing or damaged.
std::optional<Rules::Payload> readPayload(const QString &path)
{
    return tryDecode<Rules::Payload>(Files::read(path).value_or(""));
}

// Writes both lists from the payload on disk. Without a readable payload it still writes them,
// from an empty set of rules, and notes this in the defaults so that failed() can tell.
Task<bool> writeLists(TunnelRules tunnel)
{
    const auto payload = Rules::payloadPath();
    if (!payload)
        co_return false;
    const auto [isWritten, isEmpty] = co_await runInBackground([tunnel, payload = *payload] {
        const auto stored = readPayload(payload);
        const auto rules = stored.value_or(Rules::Payload());
        // Stops at the first file that can't be written, which may leave one list new and the
        // other old. The rebuild then counts as failed, so the next one writes both again.
        const bool isWritten = std::ranges::all_of(Rules::blockers, [&](Rules::Blocker blocker) {
            const auto built = Rules::build(rules.rules, blocker, tunnel);
            const auto name = Rules::fileName(blocker);
            if (built.dropped > 0)
                AppLogger::app.info("TAVI-SAFARI: %@ cap: kept %d, dropped %d", name, built.kept, built.dropped);
            return Files::replace(QFileInfo(payload).dir().filePath(name), built.json);
        });
        return std::pair(isWritten, !stored);
    });
    AppGroup::defaults().set(emptyKey, isEmpty);
    co_return isWritten;
}

} // namespace

SafariBlockerModel &SafariBlockerModel::shared()
{
    return World::shared<SafariBlockerModel>();
}

bool SafariBlockerModel::isOffered()
{
    return isMainBrand() && ContentBlockers::shared().isSupported();
}

bool SafariBlockerModel::blocks(Blocker blocker) const
{
    // An off code of "*." and the blocker's number puts its whole kind out of use: for number 2 it
    // is "*.2". Without stored tunnel rules the browser's switch alone decides.
    const auto tunnel = DNSProtectionZuriruRules::load();
    return isOn(blocker) == true && !(tunnel && tunnel->offCodes.contains("*." + QString::number(int(blocker))));
}

std::optional<double> SafariBlockerModel::appliedAt() const
{
    return storedMoment(appliedAtKey);
}

bool SafariBlockerModel::failed() const
{
    // Empty lists count as a failure only while one of them is on, since otherwise nobody expects
    // them to block.
    const bool isOnInVain = (adsOn_ == true || trackersOn_ == true) && AppGroup::defaults().get(emptyKey, false);
    return lacksRules_ || isOnInVain || AppGroup::defaults().get(failedKey, false);
}

SafariBlockerModel::Status SafariBlockerModel::status() const
{
    // Failure comes first and hides the partial states, which would say little about lists that
    // are not in order.
    if (failed())
        return Status::failed;
    const bool blocksTrackers = blocks(Blocker::trackers);
    if (blocks(Blocker::ads))
        return blocksTrackers ? Status::on : Status::partialAds;
    if (blocksTrackers)
        return Status::partialTrackers;
    // A list that is on while the protection has its kind off gives nothing, not off.
    return adsOn_ == true || trackersOn_ == true ? Status::nothing : Status::off;
}

QString SafariBlockerModel::statusLine() const
{
    // The status is the index, so the keys must keep the order of the enumerators: partialTrackers
    // is 3 and takes the fourth key.
    static constexpr std::array keys = {
        textKey("protection_sf_row_on"),          textKey("protection_sf_row_off"),
        textKey("protection_sf_row_partial_ads"), textKey("protection_sf_row_partial_trk"),
        textKey("protection_country_both_off"),   textKey("protection_sf_row_err")};
    return localized(keys[size_t(status())]);
}

TaskOwner::Started<void> SafariBlockerModel::refresh(bool force)
{
    return tasks_.start([this, force]() -> Task<> {
        // A second refresh finds the flag set and ends without clearing it, which is left to the
        // first. Other brands end before the flag is touched.
        if (!isMainBrand() || std::exchange(busy_, true))
            co_return;
        refreshEnabledState();
        // Must end before the rebuild, which reads the payload and the tag that the fetch stores.
        co_await fetchRules(force);
        co_await apply(force).ended();
        busy_ = false;
        Q_EMIT changed();
    });
}

TaskOwner::Started<void> SafariBlockerModel::apply(bool force)
{
    return work_.add(rebuild(force));
}

void SafariBlockerModel::forget()
{
    // With no signature to match, even an unforced rebuild writes the lists again, from the tunnel
    // rules it loads when its turn comes.
    AppGroup::defaults().remove(signatureKey);
    apply(false);
}

TaskOwner::Started<void> SafariBlockerModel::setEnabled(Blocker blocker, bool isOn)
{
    return work_.add([=, this]() -> Task<> {
        // Calls rebuild() directly: apply() would queue it behind this very task, and waiting for
        // it here would never end.
        co_await rebuild(false);
        const auto file = Rules::filePath(blocker);
        // Only a failure is recorded. Success must not go through finish(), which would stamp the
        // lists with a new time.
        if (!file || !co_await ContentBlockers::shared().setEnabled(*file, isOn))
            finish(false);
        // Reads the switches back, so the page shows what the browser did and not what was asked.
        refreshEnabledState();
    });
}

void SafariBlockerModel::refreshEnabledState()
{
    if (!isMainBrand())
        return;
    // A list without a path counts as off, so after this call both states are known.
    const auto isEnabled = [](Blocker blocker) {
        const auto file = Rules::filePath(blocker);
        return file && ContentBlockers::shared().isEnabled(*file);
    };
    adsOn_ = isEnabled(Blocker::ads);
    trackersOn_ = isEnabled(Blocker::trackers);
    Q_EMIT changed();
}

Task<> SafariBlockerModel::fetchRules(bool force)
{
    // Decodes the file instead of looking whether it exists, so a damaged payload is fetched again
    // however recent it is.
    const bool hasPayload =
        co_await runInBackground([path = Rules::payloadPath()] { return path && readPayload(*path); });
    const auto age = Clock::shared().ageOf(storedMoment(fetchedAtKey));
    if (!force && hasPayload && age && *age <= freshFor)
        co_return;
    try {
        // The tag lets the service answer that nothing has changed, so it is sent only when there
        // is a payload to go on with.
        const auto etag = hasPayload ? AppGroup::defaults().get<QString>(etagKey) : std::nullopt;
        const auto fetched = co_await api::fetchSafariRules(etag);
        // Another kind of answer leaves the payload as it is but still renews the time of the
        // fetch.
        if (fetched.kind == SafariRulesFetch::rules)
            co_await work_.add(store(fetched));
        AppGroup::defaults().set(fetchedAtKey, Clock::shared().date());
        lacksRules_ = false;
    } catch (...) {
        // An older payload goes on serving after a failed fetch; only the lack of one makes the
        // blocker count as failed.
        lacksRules_ = !hasPayload;
        AppLogger::app.error("TAVI-SAFARI: fetch failed: %@", std::current_exception());
    }
}

Task<> SafariBlockerModel::store(SafariRulesFetch fetched)
{
    co_await runInBackground([body = fetched.payload, path = Rules::payloadPath()] {
        // Decoded only for the exception it throws, so that a body that is no payload can't
        // replace a usable file.
        decode<Rules::Payload>(body);
        if (!path || !Files::replace(*path, body))
            throw std::runtime_error("the rules can't be written");
    });
    // The tag follows the file. Stored before it, the tag could stand for rules that were never
    // written, and the service would not send them again.
    AppGroup::defaults().set(etagKey, fetched.etag);
    // Rules that come without a tag would otherwise look like the old ones.
    AppGroup::defaults().remove(signatureKey);
}

Task<> SafariBlockerModel::rebuild(bool force)
{
    if (!isMainBrand())
        co_return;
    // Loaded once, so that the signature and the lists are made from the same settings.
    const auto tunnel = DNSProtectionZuriruRules::load();
    // Must come before the signature, which contains the state of both switches.
    refreshEnabledState();
    const auto madeOf = signature(tunnel);
    // After a failure, or with no time of writing, the lists are written again even if the
    // signature matches.
    if (!force && !failed() && appliedAt() && AppGroup::defaults().get<QString>(signatureKey) == madeOf)
        co_return;
    const bool success = co_await writeLists(tunnel) && co_await reloadBrowser();
    if (success)
        AppGroup::defaults().set(signatureKey, madeOf);
    finish(success);
}

Task<bool> SafariBlockerModel::reloadBrowser()
{
    bool success = true;
    for (const auto blocker : Rules::blockers) {
        // Goes on after a failure, so that one refused list doesn't keep the other from the
        // browser.
        if (co_await ContentBlockers::shared().reload(Rules::filePath(blocker).value_or("")))
            continue;
        AppLogger::app.error("TAVI-SAFARI: reload %@ failed: the browser has not taken it", Rules::fileName(blocker));
        success = false;
    }
    co_return success;
}

// For a site x with ads true and trackers false, the off code *.1, the tag t and only the ads list
// on, the text is "x:true:false|*.1#t#truefalse". Without tunnel rules the first part is "-".
QString SafariBlockerModel::signature(const TunnelRules &tunnel) const
{
    QString settings = "-";
    if (tunnel) {
        QStringList sites, codes = tunnel->offCodes;
        for (const auto &site : tunnel->exceptions)
            sites << site.domain + ':' + word(site.ads) + ':' + word(site.trackers);
        // Sorted so that the same settings in another order give the same text and cause no
        // needless writing.
        sites.sort();
        codes.sort();
        settings = sites.join(',') + '|' + codes.join(',');
    }
    const auto etag = AppGroup::defaults().get<QString>(etagKey, "-");
    return settings + '#' + etag + '#' + word(adsOn_ == true) + word(trackersOn_ == true);
}

void SafariBlockerModel::finish(bool success)
{
    // A failure leaves the time of the last success in place.
    AppGroup::defaults().set(failedKey, !success);
    if (success)
        AppGroup::defaults().set(appliedAtKey, Clock::shared().date());
    Q_EMIT changed();
}
