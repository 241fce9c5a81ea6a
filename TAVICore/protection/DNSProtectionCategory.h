#pragma once

class JsonFields;

/// The kinds of domains that DNS protection blocks. These follow its order: textsOf(), `dnsProtectionCategories`, the
/// rows of ProtectionKindStyle, and the codes of service and engine (dnsCode()).
enum class DNSProtectionCategory { ads, trackers, adult, fraud, malware, mining, newDomains };
const QStringList &textsOf(DNSProtectionCategory);
inline constexpr std::array dnsProtectionCategories = {
    DNSProtectionCategory::ads,       DNSProtectionCategory::trackers, DNSProtectionCategory::adult,
    DNSProtectionCategory::fraud,     DNSProtectionCategory::malware,  DNSProtectionCategory::mining,
    DNSProtectionCategory::newDomains};

/// A value for each category.
template <class T> struct ByDNSProtectionCategory {
    std::array<T, dnsProtectionCategories.size()> values{};

    T &operator[](DNSProtectionCategory category) { return values[size_t(category)]; }
    const T &operator[](DNSProtectionCategory category) const { return values[size_t(category)]; }
    bool operator==(const ByDNSProtectionCategory &) const = default;
};

/// The number that stands for a category in filter codes, from 1 on.
constexpr int dnsCode(DNSProtectionCategory category)
{
    return int(category) + 1;
}
std::optional<DNSProtectionCategory> categoryOfDnsCode(int code);
/// Whether sites may be exempt, and countries be switched alone.
constexpr bool allowsExceptions(DNSProtectionCategory category)
{
    return category <= DNSProtectionCategory::trackers;
}

/// A row of the service's table of filter codes.
struct DNSProtectionCode {
    static constexpr auto otherCountry = "other";

    /// "0.0.N.C": the number of the country and that of the category.
    QString ip;
    QString category;
    QString country = otherCountry;

    bool operator==(const DNSProtectionCode &) const = default;
    void fields(JsonFields &json);
};

/// Tells what a blocked query was, by the filter code under which the tunnel engine reports it.
class DNSProtectionCodeTable {
public:
    struct Meaning {
        DNSProtectionCategory category;
        QString country;
        bool operator==(const Meaning &) const = default;
    };

    explicit DNSProtectionCodeTable(const QList<DNSProtectionCode> &codes);
    /// Takes the short form "N.C" too.
    std::optional<Meaning> resolve(const QString &code) const;

    /// By the number of a country, as text, its code.
    static QMap<QString, QString> countryByNumber(const QList<DNSProtectionCode> &codes);

private:
    QHash<QString, Meaning> map_;
};
