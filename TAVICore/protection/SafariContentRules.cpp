/*
 * Makes a browser list for each blocker from the service's domains and the tunnel's rules, and
 * reads stored lists back from the app group's folder. A build collects the exempt domains,
 * filters the others against them and the off codes, cuts the result to the room that is left, and
 * writes the blocking rules before the exemptions.
 */
#include "TAVICore/protection/SafariContentRules.h"

#include "Platform/files/Files.h"
#include "Platform/json/Json.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/protection/CoveringDomain.h"

JSON_FIELDS(SafariContentRules::Rule, d, k, c)
JSON_FIELDS(SafariContentRules::Payload, version, rules)

namespace {

using Blocker = SafariContentRules::Blocker;
using TunnelRules = DNSProtectionZuriruRules::Rules;

QStringList exemptDomains(const TunnelRules &tunnel, Blocker blocker)
{
    QStringList domains;
    for (const auto &site : tunnel.exceptions) {
        if ((blocker == Blocker::ads ? site.ads : site.trackers) && DNSProtectionZuriruRules::isSafeDomain(site.domain))
            domains << site.domain;
    }
    return domains;
}

/// The domains of single countries come first, since what finds no room is taken from the end.
QStringList blockedDomains(const QList<SafariContentRules::Rule> &rules, Blocker blocker, const QStringList &offCodes,
                           const QSet<QString> &exempt)
{
    // The blocker's number is also the last part of an off code: for ads, "12.1" switches off
    // country 12 and "*.1" everything.
    const QString category = '.' + QString::number(int(blocker));
    const QSet off(offCodes.begin(), offCodes.end());
    if (off.contains('*' + category))
        return {};
    QSet<QString> taken;
    QStringList ofCountries, global;
    for (const auto &rule : rules) {
        // A rule skipped here isn't marked as taken, so the same domain can still be blocked
        // through another country or through the rules for all.
        if (rule.k != int(blocker) || (rule.c != 0 && off.contains(QString::number(rule.c) + category)))
            continue;
        if (taken.contains(rule.d) || !DNSProtectionZuriruRules::isSafeDomain(rule.d) || coveringDomain(rule.d, exempt))
            continue;
        taken << rule.d;
        (rule.c != 0 ? ofCountries : global) << rule.d;
    }
    return ofCountries + global;
}

/// Safe domains need no escaping but that of their dots. The closing class keeps "t.co" from matching "t.com".
void appendRules(QByteArray &json, const QStringList &domains, const char *action)
{
    for (const auto &domain : domains) {
        json.append(R"({"trigger":{"url-filter":"^[^:]+://+([^:/]+\\.)?)")
            .append(domain.toLatin1().replace('.', R"(\\.)"))
            .append(R"([:/]"},"action":{"type":")")
            .append(action)
            .append(R"("}},)");
    }
}

} // namespace

SafariContentRules::Built SafariContentRules::build(const QList<Rule> &rules, Blocker blocker,
                                                    const std::optional<TunnelRules> &tunnel)
{
    const auto settings = tunnel.value_or(TunnelRules());
    const auto exempt = exemptDomains(settings, blocker);
    auto blocked = blockedDomains(rules, blocker, settings.offCodes, {exempt.begin(), exempt.end()});
    // Exemptions take their places first: 200 of them leave 148,800, so of 150,000 blocked domains
    // 1,200 are dropped. The lower bound covers more exemptions than the cap.
    const auto kept = std::clamp<qsizetype>(cap - exempt.size(), 0, blocked.size());
    const auto dropped = blocked.size() - kept;
    // Exemptions alone would have nothing to undo, so they are left out too.
    if (kept == 0)
        return {emptyListJSON, kept, dropped};

    blocked.resize(kept);
    QByteArray json = "[";
    json.reserve(110 * (kept + exempt.size()));
    appendRules(json, blocked, "block");
    // This action cancels only rules that stand before it, so the exemptions must come last.
    appendRules(json, exempt, "ignore-previous-rules");
    // Each rule ends with a comma, and the last one becomes the closing bracket. This relies on at
    // least one rule having been written.
    json.back() = ']';
    return {json, kept, dropped};
}

QString SafariContentRules::fileName(Blocker blocker)
{
    return blocker == Blocker::ads ? "ads.json" : "trackers.json";
}

std::optional<QString> SafariContentRules::filePath(Blocker blocker)
{
    return AppGroup::file("safari/" + fileName(blocker));
}

std::optional<QString> SafariContentRules::payloadPath()
{
    return AppGroup::file("safari/payload.json");
}

QByteArray SafariContentRules::rulesForExtension(Blocker blocker)
{
    const auto path = filePath(blocker);
    const auto stored = path ? Files::read(*path).value_or("") : "";
    return stored.isEmpty() ? emptyListJSON : stored;
}
