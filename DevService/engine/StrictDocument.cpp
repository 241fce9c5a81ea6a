#include "DevService/engine/StrictDocument.h"

#include "Platform/network/Address.h"
#include "Platform/tunnel/TunnelEngine.h"
#include "Platform/values/EnumTexts.h"

#include <toml++/toml.h>

namespace {

void require(bool holds, std::string_view key)
{
    if (!holds)
        throw std::runtime_error("missing, unknown or unusable: " + std::string(key));
}

/// A table whose keys are taken out one by one, and of which none may be left.
class Table {
public:
    explicit Table(toml::table table) : table_(std::move(table)) {}

    bool has(const char *key) const { return table_.contains(key); }
    bool flag(const char *key) { return take<bool>(key).get(); }
    QString text(const char *key) { return QString::fromStdString(take<std::string>(key).get()); }
    Table table(const char *key) { return Table(take<toml::table>(key)); }

    qint64 positive(const char *key)
    {
        const auto number = take<int64_t>(key).get();
        require(number > 0, key);
        return number;
    }
    QString oneOf(const char *key, const QStringList &allowed)
    {
        const auto value = text(key);
        require(allowed.contains(value), key);
        return value;
    }
    QStringList texts(const char *key, bool (*isUsable)(const QString &) = nullptr)
    {
        QStringList list;
        for (const auto &entry : take<toml::array>(key)) {
            list << QString::fromStdString(entry.value_or(std::string()));
            require(entry.is_string() && (!isUsable || isUsable(list.last())), key);
        }
        return list;
    }
    QList<Table> tables(const char *key)
    {
        QList<Table> list;
        for (const auto &entry : take<toml::array>(key)) {
            require(entry.is_table(), key);
            list << Table(*entry.as_table());
        }
        return list;
    }
    void finish() const
    {
        if (!table_.empty())
            require(false, table_.begin()->first.str());
    }

private:
    template <class T> toml::impl::wrap_node<T> take(const char *key)
    {
        const auto *node = table_.get_as<T>(key);
        require(node, key);
        auto value = *node;
        table_.erase(key);
        return value;
    }

    toml::table table_;
};

Table parse(const QString &text)
{
    try {
        return Table(toml::parse(text.toStdString()));
    } catch (const toml::parse_error &error) {
        throw std::runtime_error("no TOML in line " + std::to_string(error.source().begin.line));
    }
}

NetworkSettings readNetwork(Table &top)
{
    top.oneOf("vpn_mode", {"general", "selective"});
    for (const auto *key : {"killswitch_enabled", "post_quantum_group_enabled", "exclusions_tcp_early_ack_enabled"})
        top.flag(key);
    top.texts("exclusions");

    auto listener = top.table("listener");
    auto tun = listener.table("tun");
    NetworkSettings network{.dnsServers = top.texts("dns_upstreams"), .mtu = int(tun.positive("mtu_size"))};
    const auto isRoute = [](const QString &route) { return QHostAddress::parseSubnet(route).second >= 0; };
    for (const auto &route : tun.texts("included_routes", isRoute))
        (route.contains(':') ? network.ipv6 : network.ipv4).includedRoutes << route;
    for (const auto &route : tun.texts("excluded_routes", isRoute))
        (route.contains(':') ? network.ipv6 : network.ipv4).excludedRoutes << route;
    tun.finish();
    listener.finish();
    return network;
}

std::optional<StrictDocument::Filter> readFilter(Table &top)
{
    if (!top.has("dns_fallback_upstreams"))
        return std::nullopt;
    top.texts("dns_fallback_upstreams");
    StrictDocument::Filter filter;
    if (top.has("dns_filter_off_codes"))
        filter.offCodes = top.texts("dns_filter_off_codes");
    for (auto &exception : top.has("dns_filter_exceptions") ? top.tables("dns_filter_exceptions") : QList<Table>()) {
        const auto domain = exception.text("domain");
        if (exception.flag("ads"))
            filter.adsAllowedOn << domain;
        if (exception.flag("trackers"))
            filter.trackersAllowedOn << domain;
        exception.finish();
    }
    return filter;
}

} // namespace

StrictDocument StrictDocument::read(const QString &text)
{
    using Level = EnginePlugin::LogLevel;
    auto top = parse(text);
    auto endpoint = top.table("endpoint");
    const StrictDocument document{
        .logLevel = *fromText<Level>(top.oneOf("loglevel", textsOf(Level()))),
        .hostname = endpoint.text("hostname"),
        .addresses = endpoint.texts("addresses", [](const QString &each) { return bool(parseSocketAddress(each)); }),
        .healthCheckTimeout = 1ms * double(endpoint.positive("health_check_timeout_ms")),
        .username = endpoint.text("username"),
        .password = endpoint.text("password"),
        .skipVerification = endpoint.flag("skip_verification"),
        .certificate = endpoint.text("certificate"),
        .network = readNetwork(top),
        .filter = readFilter(top)};
    require(!document.hostname.isEmpty(), "hostname");
    require(!document.addresses.isEmpty(), "addresses");
    endpoint.text("name");
    endpoint.text("client_random");
    endpoint.flag("has_ipv6");
    endpoint.flag("anti_dpi");
    endpoint.positive("timeout_ms");
    endpoint.oneOf("upstream_protocol", {"http2", "http3"});
    endpoint.oneOf("upstream_fallback_protocol", {"", "http2", "http3"});
    endpoint.finish();
    top.finish();
    return document;
}
