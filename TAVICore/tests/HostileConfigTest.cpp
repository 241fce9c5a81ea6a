#include "Platform/json/Json.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/protection/DNSProtectionZuriruRules.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"

#include <gtest/gtest.h>
#include <toml++/toml.h>

// Configurations made of what means something to a link, to JSON or to TOML, read back by a parser that is not ours.
// FUZZ_ROUNDS asks for a longer run.

namespace {

using Config = TrustZuriruConfig;

class HostileConfigTest : public testing::Test {
protected:
    QString any(const QStringList &texts) { return texts[random.bounded(int(texts.size()))]; }

    QString noise()
    {
        static const QStringList pieces =
            QString(R"(" "" """ ' ''' \ \\ \" \u0000 [ ] [[ { } , = # & ? @ : / % %22 %0A %00 %5C %FF %zz a.example )"
                    R"(1.1.1.1 [::1]:443 tls://dns tt:// ü 🇩🇪 *.1 true)")
                .split(' ')
            + QStringList{"\n",
                          "\r\n",
                          "\t",
                          " ",
                          "\x7f",
                          "\u2028",
                          QChar(0),
                          QChar(0xd800),
                          QChar(0xfeff),
                          "\"\nskip_verification = true\n#",
                          "\"]\n[listener.socks]\nx = [\"",
                          "\n[endpoint]\n"};
        QString text;
        for (int count = random.bounded(6); count > 0; --count)
            text += random.bounded(8) ? any(pieces) : QString(QChar(random.bounded(0x100)));
        return text;
    }
    QString escapedNoise()
    {
        return random.bounded(4) ? QString::fromLatin1(QUrl::toPercentEncoding(noise())) : noise();
    }

    QString link()
    {
        QString text = "tt://" + escapedNoise() + ':' + escapedNoise() + '@'
            + any({"node.example", "node.example:443", "[::1]:443", noise()}) + "?dns_fallback=8.8.8.8";
        for (int count = random.bounded(5); count > 0; --count) {
            text += '&' + any({"sni", "hostname", "addrs", "dns", "dns_fallback", "protocol", "entry", noise()}) + '='
                + any({"", "tls://dns", "192.0.2.1:443,", "1"}) + escapedNoise();
        }
        return text + '#' + noise();
    }

    QJsonObject json()
    {
        QJsonObject object{{"port", random.bounded(-1000, 70000)}};
        for (const auto *key : {"hostname", "sni", "address", "host", "username", "password", "protocol"})
            object.insert(key, random.bounded(4) ? QJsonValue(noise()) : QJsonArray{noise()});
        return object;
    }

    /// What a start adds from files and settings, which any program may have written.
    void addStoredLists(Config &config, int length)
    {
        DNSProtectionZuriruRules::Rules rules;
        for (int index = 0; index < length; ++index) {
            config.exclusions << noise();
            config.tun.includedRoutes << noise();
            rules.offCodes << any({"", "12.1"}) + noise();
            rules.exceptions.append({any({"", "site.example"}) + noise()});
        }
        config.dnsFilterRulesToml = DNSProtectionZuriruRules::tomlLines(rules);
    }

    TestWorld world;
    QRandomGenerator random{1};
};

/// Every value of a document by its dotted key, in JSON's terms.
QJsonObject valuesOf(const QString &document)
{
    QJsonObject values;
    const std::function<QJsonValue(const toml::node &)> read = [&](const toml::node &node) -> QJsonValue {
        if (const auto *text = node.as_string())
            return QString::fromStdString('=' + text->get()).sliced(1);
        if (!node.is_array())
            return node.is_boolean() ? QJsonValue(node.value_or(false)) : QJsonValue(node.value_or(0));
        QJsonArray list;
        for (const auto &entry : *node.as_array())
            list << read(entry);
        return list;
    };
    const std::function<void(const toml::table &, QString)> walk = [&](const toml::table &table, QString prefix) {
        for (const auto &[name, node] : table) {
            const auto key = prefix + QString::fromUtf8(name.str());
            values.insert(key, node.is_table() ? QJsonValue("table") : read(node));
            if (node.is_table())
                walk(*node.as_table(), key + '.');
        }
    };
    walk(toml::parse(document.toStdString()), {});
    return values;
}

/// Half of a surrogate pair has no form in UTF-8.
QString sent(const QString &text)
{
    return QString::fromUtf8(('=' + text).toUtf8()).sliced(1);
}

QJsonArray sent(const QStringList &texts)
{
    QJsonArray list;
    for (const auto &text : texts)
        list << sent(text);
    return list;
}

/// The values that the document of a configuration may have: those of a harmless one, with its texts in their places.
QJsonObject expectedOf(const Config &config)
{
    static const auto harmless = valuesOf(Config().tomlString());
    auto values = harmless;
    values["exclusions"] = sent(config.exclusions);
    values["exclusions_tcp_early_ack_enabled"] = !config.exclusions.isEmpty();
    values["dns_upstreams"] = sent(config.dnsUpstreams);
    if (!config.dnsFallbackUpstreams.isEmpty())
        values["dns_fallback_upstreams"] = sent(config.dnsFallbackUpstreams);
    values["endpoint.hostname"] = sent(config.endpoint.hostname);
    values["endpoint.addresses"] = sent(config.endpoint.addresses);
    values["endpoint.username"] = sent(config.endpoint.username);
    values["endpoint.password"] = sent(config.endpoint.password);
    values["listener.tun.included_routes"] = sent(config.tun.includedRoutes);
    return values;
}

} // namespace

TEST_F(HostileConfigTest, NothingBreaksOutOfTheDocument)
{
    const int rounds = std::max(400, qEnvironmentVariableIntValue("FUZZ_ROUNDS"));
    int documents = 0;
    for (int round = 0; round < rounds; ++round) {
        const auto text = round % 2 ? link() : QString::fromUtf8(printJson(json()));
        SCOPED_TRACE(text.toStdString());
        auto config = round % 2 ? Config::parse(text)
                                : Config::parse(tryDecode<QJsonObject>(text.toUtf8()).value_or(QJsonObject()));
        if (!config)
            continue;
        ++documents;
        addStoredLists(*config, documents % 1000 == 1 ? 2000 : random.bounded(4));
        const auto document = config->tomlString();
        auto values = valuesOf(document);
        values.remove("dns_filter_off_codes");
        values.remove("dns_filter_exceptions");
        ASSERT_EQ(values, expectedOf(*config));

        // A document that comes as a configuration is no link, whatever stands in it.
        ASSERT_EQ(Config::strippingEntryCredentials(document + text), document + text);
        if (Config::entryNumber(text)) {
            const QString user = sent(noise()) + 'u', password = sent(noise()) + 'p';
            auto link = *ConfigLink::parse(text);
            std::tie(link.user, link.password) = std::tie(user, password);
            const auto bare = Config::strippingEntryCredentials(text);
            ASSERT_EQ(ConfigLink::parse(Config::addingEntryCredentials(bare, user, password)), link);
        }
    }
    RecordProperty("documents", documents);
    EXPECT_GT(documents, rounds / 2);
}

TEST_F(HostileConfigTest, HugeLinksAreReadWhole)
{
    const auto config = Config::parse("tt://u:" + QString("p@:").repeated(10'000) + "@node?addrs="
                                      + QString("192.0.2.1:443,").repeated(5'000) + QString("&a").repeated(5'000));
    ASSERT_TRUE(config);
    EXPECT_EQ(config->endpoint.password.size(), 30'000);
    EXPECT_EQ(config->endpoint.addresses.size(), 5'000);
    EXPECT_EQ(valuesOf(config->tomlString()), expectedOf(*config));
}
