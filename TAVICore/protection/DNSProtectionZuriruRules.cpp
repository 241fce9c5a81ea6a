/*
 * Derives the tunnel's filter rules from the service's DNS protection state, keeps them as one
 * encoded value in the app group's defaults, and prints them as lines for the engine's document.
 * The off codes and domains pass the same form tests when rules are made and again when they are
 * printed, so the printed text can be quoted without escaping.
 */
#include "TAVICore/protection/DNSProtectionZuriruRules.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/protection/DNSProtectionState.h"
#include "TAVICore/tunnel/EncodedName.h"

using Rules = DNSProtectionZuriruRules::Rules;

static constexpr auto key = "dnsProtectionZuriruRules.v1";

JSON_FIELDS(Rules::Exception, domain, ads, trackers)
JSON_FIELDS(Rules, exceptions, offCodes, countryByNumber)

static QStringList offCodesOf(const DNSProtectionState &state)
{
    // A category that the state lacks adds nothing here and so stays filtered; one that is present
    // but off adds a code for all countries, such as "*.1".
    QStringList codes;
    for (const auto category : dnsProtectionCategories) {
        if (const auto kind = state.kind(category); kind && !kind->enabled)
            codes << "*." + QString::number(dnsCode(category));
    }
    const auto countries = state.countries.value_or(DNSProtectionCountryRules());
    for (const auto &row : state.codes.value_or(QList<DNSProtectionCode>())) {
        const auto category = fromText<DNSProtectionCategory>(row.category);
        const auto pieces = row.ip.split('.', Qt::SkipEmptyParts);
        if (category && allowsExceptions(*category) && !countries.blocks(*category, row.country) && pieces.size() == 4)
            codes << pieces[2] + '.' + pieces[3];
    }
    // The engine has no switch for adult sites and new domains: their codes go here too.
    codes.removeIf(std::not_fn(DNSProtectionZuriruRules::isSafeOffCode));
    // Several rows may give the same code. With the order fixed as well, the same switches give
    // the same list whatever the order of the rows.
    codes.removeDuplicates();
    codes.sort();
    return codes;
}

Rules DNSProtectionZuriruRules::rules(const DNSProtectionState &state)
{
    Rules rules{.offCodes = offCodesOf(state),
                .countryByNumber =
                    DNSProtectionCodeTable::countryByNumber(state.codes.value_or(QList<DNSProtectionCode>()))};
    for (const auto &site : state.exceptions.value_or(QList<DNSProtectionException>())) {
        // The domain is tested in its encoded form, since the test admits ASCII only. Sites that
        // fail it, or that exempt nothing, take no place among the 200; later sites beyond that
        // number are left out.
        const auto domain = encodedName(site.domain);
        if (rules.exceptions.size() < maxExceptions && (site.ads || site.trackers) && isSafeDomain(domain))
            rules.exceptions.append({domain, site.ads, site.trackers});
    }
    return rules;
}

void DNSProtectionZuriruRules::save(const DNSProtectionState &state)
{
    if (state.hasV2())
        AppGroup::defaults().set(key, encode(rules(state)));
}

std::optional<Rules> DNSProtectionZuriruRules::load()
{
    return tryDecode<Rules>(AppGroup::defaults().get(key, QByteArray()));
}

void DNSProtectionZuriruRules::clear()
{
    AppGroup::defaults().remove(key);
}

QString DNSProtectionZuriruRules::tomlLines(const std::optional<Rules> &rules)
{
    if (!rules)
        return {};
    // Any program may have written the store: all is tested again.
    QStringList codes, sites;
    for (const auto &code : rules->offCodes) {
        if (isSafeOffCode(code))
            codes << '"' + code + '"';
    }
    for (const auto &site : rules->exceptions) {
        if (sites.size() < maxExceptions && isSafeDomain(site.domain)) {
            sites << QString(R"({ domain = "%1", ads = %2, trackers = %3 })")
                         .arg(site.domain, site.ads ? "true" : "false", site.trackers ? "true" : "false");
        }
    }
    // An empty list gives no line at all. Otherwise the line reads like dns_filter_off_codes =
    // ["*.1", "12.1"].
    const auto line = [](const QString &name, const QStringList &values) {
        return values.isEmpty() ? QString() : name + " = [" + values.join(", ") + "]\n";
    };
    return line("dns_filter_off_codes", codes) + line("dns_filter_exceptions", sites);
}

bool DNSProtectionZuriruRules::isSafeDomain(const QString &domain)
{
    // Two or more labels of 1 to 63 characters, where (?1) repeats the pattern of the first.
    // "example.com" passes; "localhost", "-a.com" and "Example.com" don't. The \z also refuses a
    // line break at the end, which $ would let through.
    static const QRegularExpression form(R"(\A([a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?)(?:\.(?1))+\z)");
    return domain.size() <= 253 && form.match(domain).hasMatch();
}

bool DNSProtectionZuriruRules::isSafeOffCode(const QString &code)
{
    // "12.1" and "*.4" pass; "12.3" and "123.1" don't.
    static const QRegularExpression form(R"(\A([0-9]{1,2}|\*)\.[124-6]\z)");
    return form.match(code).hasMatch();
}
