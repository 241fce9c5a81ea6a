/*
 * Builds the engine's document from a link and hands it to an EngineProfile, whose reports come
 * back through a callback into the published status. start() parses the link, applies routes and
 * exclusions, looks up a host name through a cache and waits until the profile has sent the start;
 * whether the tunnel rises is told by the status. reset() swaps the profile, and a running number
 * keeps the old one's reports out.
 */
#include "TAVIONE/connection/flow/TrustZuriruService.h"

#include "Platform/log/LogRedaction.h"
#include "Platform/network/Address.h"
#include "Platform/network/Network.h"
#include "Platform/tasks/Timing.h"
#include "Platform/world/World.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/StartMarks.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVICore/tunnel/TrustZuriruError.h"
#include "TAVIONE/bypass/BypassSettingsManager.h"
#include "TAVIONE/connection/flow/EngineProfile.h"

namespace {

constexpr auto dnsCacheTTL = 300s;
constexpr auto lookupLimit = 10s;

/// Gives what follows "key = " in the document's first such line.
QString valueOf(const QString &key, const QString &document)
{
    // The anchor holds at each line's start, so "timeout_ms" doesn't catch the line of
    // "health_check_timeout_ms". A missing key gives an empty text, which the callers count as 0.
    return QRegularExpression('^' + key + " =(.*)", QRegularExpression::MultilineOption).match(document).captured(1);
}

void reportConfigFacts(const QString &document)
{
    // Each address stands between two quotation marks: ["a", "b"] has four, which makes 2.
    const auto addresses = valueOf("addresses", document).count('"') / 2;
    ClientEventQueue::shared().track(
        {.event = "zuriru_config_facts",
         .result = addresses > 0 ? "ok" : "no_addresses",
         .context = {{"addresses", addresses},
                     {"hasHostname", true},
                     {"tomlBytes", document.toUtf8().size()},
                     {"hasListenerTun", document.contains("[listener.tun]")},
                     {"healthCheckMs", valueOf("health_check_timeout_ms", document).toLongLong()},
                     {"upstreamTimeoutMs", valueOf("timeout_ms", document).toLongLong()}}});
}

} // namespace

const QStringList &textsOf(TrustZuriruStatus)
{
    // The order must be that of TrustZuriruStatus, since a state's number is the index: connected
    // is 2 and gives the third text.
    static const QStringList texts = {"disconnected", "connecting", "connected", "reconnecting", "disconnecting"};
    return texts;
}

TrustZuriruService &TrustZuriruService::shared()
{
    return World::shared<TrustZuriruService>();
}

TrustZuriruService::TrustZuriruService()
{
    setupEngineProfile();
}

TrustZuriruService::~TrustZuriruService() = default;

void TrustZuriruService::setupEngineProfile()
{
    // The number is raised before the profile is made, so the new profile's first report already
    // passes the check, while those of an older one that a running start keeps alive are dropped.
    const auto report = [this, number = ++profiles_](TrustZuriruStatus state) {
        if (number != profiles_)
            return;
        AppLogger::vpn.info("TrustZuriruService state changed: %ld -> %s", int(state), textsOf(state)[int(state)]);
        status = state;
    };
    engineProfile_ = std::make_shared<EngineProfile>(report, engineProfile_ != nullptr);
}

Task<> TrustZuriruService::start(QString uri, QStringList routes)
{
    AppLogger::vpn.info("TrustZuriruService parsing URI: %s", LogRedaction::uri(uri));
    auto config = TrustZuriruConfig::parse(uri);
    if (!config) {
        AppLogger::vpn.error("TrustZuriruService FAILED to parse URI: %s", LogRedaction::uri(uri));
        throw TrustZuriruError(TrustZuriruError::invalidUri);
    }
    config->dnsFilterRulesToml.clear();
    if (!routes.isEmpty())
        restrictServiceChannel(routes, *config);
    // Exclusions from the settings replace those of the link; when there are none, the link's
    // stay.
    if (const auto exclusions = BypassSettingsManager::shared().directAccessDomains(); !exclusions.isEmpty()) {
        AppLogger::vpn.info("TrustZuriruService injecting %ld bypass exclusion(s): %s", exclusions.size(),
                            exclusions.mid(0, 5).join(", "));
        config->exclusions = exclusions;
    }

    // The first address decides. A literal one or an empty list is left alone, a name that
    // resolves replaces the whole list, and one that doesn't stays in the document.
    const auto node = HostAndPort::parse(config->endpoint.addresses.value(0));
    if (!node.host.isEmpty() && parseAddress(node.host).isNull()) {
        if (const auto found = co_await cachedOrResolvedAddresses(node); !found.isEmpty())
            config->endpoint.addresses = found;
    }

    const ProfileDocument document(*config, TrustZuriruConfig::entryNumber(uri));
    reportConfigFacts(document.text);
    StartMarks::noteAppStart();
    const auto profile = engineProfile_;
    co_await profile->start(document);
    AppLogger::vpn.info("TrustZuriruService EngineProfile.start() called — waiting for state callback");
}

Task<QStringList> TrustZuriruService::cachedOrResolvedAddresses(HostAndPort node)
{
    const auto known = dnsCache_.value(node.text());
    // An unknown node gives an empty entry and so counts as a miss. Addresses found 299 s ago are
    // used, those of 300 s are looked up again.
    if (!known.addresses.isEmpty() && Clock::shared().sinceBoot() - known.at < dnsCacheTTL) {
        AppLogger::vpn.info("TrustZuriruService DNS cache hit: %s -> %s", node.host, known.addresses);
        co_return known.addresses;
    }
    try {
        const auto found = node.at(co_await withTimeout(lookupLimit, Network::shared().resolve(node.host)));
        AppLogger::vpn.info("TrustZuriruService resolved: %s -> %s", node.host, found);
        dnsCache_[node.text()] = {found, Clock::shared().sinceBoot()};
        co_return found;
    } catch (const ConnectionError &) {
    } catch (const TimedOut &) {
    }
    // Nothing is cached after a failure or the 10 s limit, so the next start asks again.
    AppLogger::vpn.info("TrustZuriruService could not resolve %s — the engine gets the name", node.host);
    co_return {};
}

bool TrustZuriruService::stop()
{
    AppLogger::vpn.info("TrustZuriruService stopping VPN...");
    return engineProfile_->stop();
}

void TrustZuriruService::reset()
{
    // The order matters: the stop must reach the old profile, the new number then shuts out its
    // reports, and "disconnected" comes last so that none of them overwrites it.
    engineProfile_->stop();
    setupEngineProfile();
    status = TrustZuriruStatus::disconnected;
}
