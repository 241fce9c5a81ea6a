/*
 * Checks the signed list of API hosts: which documents are accepted, how versions and keys guard
 * against going back, and what is remembered across processes. The fixture builds a payload, signs
 * it under a named key and offers it with a source label; the result is empty on acceptance or
 * gives the reason for refusal. Accepted state lives in a shared store, so tests use a second
 * instance or write the store directly to play another process or an older program.
 */
#include "TAVICore/hosts/SignedAPIHosts.h"
#include "Platform/network/Address.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/catalogue/SignedVPNEntries.h"
#include "TAVICore/testing/DocumentSigner.h"

#include <gtest/gtest.h>

namespace {

QJsonObject host(const QString &name, const QJsonObject &more = {})
{
    QJsonObject host = more;
    host["host"] = name;
    return host;
}

class SignedAPIHostsTest : public testing::Test {
protected:
    SignedAPIHostsTest()
    {
        hosts.onOffer = [this](const QString &source, std::optional<qint64> version, std::optional<Rejection> why) {
            // A report reads source:version for an accepted document, such as mirror:3, and
            // source:reason otherwise. Without a version there must be a reason, as it is
            // dereferenced unchecked.
            reports << source + ":" + (version ? QString::number(*version) : textOf(*why));
        };
    }

    static QJsonObject document(qint64 version, const QJsonObject &changes = {})
    {
        QJsonObject payload{{"purpose", "tavi-api-hosts"},
                            {"v", version},
                            {"expires", TestClock::start + 1000},
                            {"hosts", QJsonArray{host("API.example", {{"ips", QJsonArray{"1.1.1.1"}}})}}};
        // Changes replace default fields or add new ones, so a test can spoil one field and keep
        // the rest valid.
        for (auto change = changes.begin(); change != changes.end(); ++change)
            payload[change.key()] = change.value();
        return payload;
    }
    std::optional<Rejection> offer(qint64 version, const QJsonObject &changes = {}, const QString &keyId = "A")
    {
        return hosts.offer(signer.envelope(document(version, changes), keyId), "api");
    }

    TestWorld world;
    DocumentSigner signer;
    // Members are built in the order of declaration, so the test world stands before the shared
    // instance is fetched.
    SignedAPIHosts &hosts = SignedAPIHosts::shared();
    QStringList reports;
};

} // namespace

TEST_F(SignedAPIHostsTest, KeepsTheNewestDocumentForAllProcesses)
{
    EXPECT_EQ(hosts.sourceOf("api.example"), "baked");
    const auto first = signer.envelope(document(3));
    EXPECT_EQ(hosts.offer(first, "mirror"), std::nullopt);
    EXPECT_EQ(hosts.offer(first, "api"), std::nullopt);
    // The extra field alters the payload but not the version, which makes it another document and
    // stale, while the identical envelope above was accepted again. Neither offer is reported, and
    // the source stays the first one, mirror.
    EXPECT_EQ(offer(3, {{"issued", 1}}), Rejection::staleVersion);
    ASSERT_TRUE(hosts.host("API.Example"));
    EXPECT_EQ(hosts.host("api.example")->ips, QStringList("1.1.1.1"));
    EXPECT_EQ(hosts.sourceOf("api.example"), "mirror");
    EXPECT_EQ(reports, QStringList("mirror:3"));

    // Another process takes a document of the same version under the other key.
    SignedAPIHosts other;
    const QJsonObject change{{"hosts", QJsonArray{host("new.example")}}, {"revoke", QJsonArray{"A"}}};
    // Version 3 is taken a second time because the document revokes A, and with it the floor that
    // A's version 3 had set. The first instance sees the change through the store, and then
    // refuses A even at version 9.
    EXPECT_EQ(other.offer(signer.envelope(document(3, change), "B"), "api"), std::nullopt);
    EXPECT_TRUE(hosts.host("new.example"));
    EXPECT_EQ(offer(9), Rejection::revokedKey);

    // The document expires at start + 1000 s, and the very second of expiry already counts as
    // expired.
    world.clock.advance(1000s);
    EXPECT_FALSE(hosts.current());
}

TEST_F(SignedAPIHostsTest, OnlyARevocationLiftsTheFloorOfTheOtherKey)
{
    EXPECT_EQ(offer(7), std::nullopt);
    // The floor of 7 set under A binds B as well until B revokes A. After that B's own 5 is the
    // floor, so another document of version 5 is stale.
    EXPECT_EQ(offer(5, {}, "B"), Rejection::staleVersion);
    EXPECT_EQ(offer(5, {{"revoke", QJsonArray{"A"}}}, "B"), std::nullopt);
    EXPECT_EQ(offer(5, {{"issued", 1}}, "B"), Rejection::staleVersion);
}

TEST_F(SignedAPIHostsTest, ARevokedKeyCountsForNoDocumentAnyMore)
{
    auto &entries = SignedVPNEntries::shared();
    const auto reserve = document(1, {{"purpose", "tavi-vpn-entries"}, {"entries", QJsonArray()}});
    EXPECT_EQ(entries.offer(signer.envelope(reserve), "api"), std::nullopt);
    EXPECT_TRUE(entries.current());
    // The entries are a separate document with its own purpose, yet they were signed with A, so a
    // revocation that arrives with the hosts voids them too.
    EXPECT_EQ(offer(1, {{"revoke", QJsonArray{"A"}}}, "B"), std::nullopt);
    EXPECT_FALSE(entries.current());
}

TEST_F(SignedAPIHostsTest, KnowsVersionsThatOlderProgramsLeft)
{
    auto &store = AppGroup::defaults();
    store.set("apiHosts.v", 3);
    // The stored envelope shows that version 3 was signed by B. Revoking A therefore doesn't lift
    // that floor, and B's version 2 stays stale. The refused document's revocation has no effect
    // either, or A's version 4 would be turned down.
    store.set("apiHosts.envelope", signer.envelope(document(3), "B"));
    EXPECT_EQ(offer(3), Rejection::staleVersion);
    EXPECT_EQ(offer(2, {{"revoke", QJsonArray{"A"}}}, "B"), Rejection::staleVersion);
    EXPECT_EQ(offer(4), std::nullopt);
}

TEST_F(SignedAPIHostsTest, RefusesWhatItCannotTrust)
{
    const auto good = signer.envelope(document(1));
    auto forged = parseJson(good).toObject();
    // The payload of version 2 is put under the signature made for version 1.
    forged["payload"] = QString::fromLatin1(printJson(document(2)).toBase64());
    auto unsignedOne = parseJson(good).toObject();
    unsignedOne["sig"] = "AAAA";

    // Each case breaks one rule. Padding with spaces keeps the JSON valid, so 16385 bytes are
    // refused for their length alone. Version 0 and 2147483648, one past the largest signed 32-bit
    // number, are out of range. A key may not revoke another without being entitled to: A can't
    // revoke B.
    const std::pair<Rejection, QByteArray> cases[] = {
        {Rejection::malformed, "{}"},
        {Rejection::malformed, good + QByteArray(16385 - good.size(), ' ')},
        {Rejection::malformed, signer.envelope({{"purpose", "tavi-api-hosts"}})},
        {Rejection::malformed, signer.envelope(document(0))},
        {Rejection::malformed, signer.envelope(document(2147483648))},
        {Rejection::unknownKey, signer.envelope(document(1), "C")},
        {Rejection::badSignature, printJson(forged)},
        {Rejection::badSignature, printJson(unsignedOne)},
        {Rejection::wrongPurpose, signer.envelope(document(1, {{"purpose", "tavi-vpn-entries"}}))},
        {Rejection::expired, signer.envelope(document(1, {{"expires", TestClock::start}}))},
        {Rejection::badHosts, signer.envelope(document(1, {{"hosts", QJsonArray()}}))},
        {Rejection::revokeNotAllowed, signer.envelope(document(1, {{"revoke", QJsonArray{"B"}}}))},
    };
    for (const auto &[reason, envelope] : cases) {
        reports.clear();
        EXPECT_EQ(hosts.offer(envelope, "api"), reason) << envelope.left(200).toStdString();
        EXPECT_EQ(reports, QStringList("api:" + textOf(reason)));
    }
    EXPECT_FALSE(hosts.current());
    // Exactly 16384 bytes are still accepted, and version 1 passes, so none of the refused
    // documents raised the floor.
    EXPECT_EQ(hosts.offer(good + QByteArray(16384 - good.size(), ' '), "api"), std::nullopt);
}

TEST_F(SignedAPIHostsTest, RefusesHostsThatNoServiceHas)
{
    const auto pin = QString::fromLatin1(QByteArray(32, 'x').toBase64());
    const auto shortPin = QString::fromLatin1(QByteArray(31, 'x').toBase64());
    const QString label(63, 'a');
    const QJsonArray eight{"1.1.1.1", "1.1.1.1", "1.1.1.1", "1.1.1.1", "1.1.1.1", "1.1.1.1", "1.1.1.1", "2606:4700::1"};
    auto nine = eight;
    nine << "1.1.1.1";

    // The version rises with each offer, so that no case is refused as stale instead of for its
    // host.
    qint64 version = 0;
    for (const auto &good : {host("a.b"), host("xn--80a.example"), host(label + ".example"), host("1.a"),
                             host("a.b", {{"ips", eight}, {"spki", QJsonArray{pin, pin, pin, pin}}})})
        EXPECT_EQ(offer(++version, {{"hosts", QJsonArray{good}}}), std::nullopt)
            << good["host"].toString().toStdString();
    // Limits are met above and passed by one here: 63 characters in a label, 8 addresses, 4 pins
    // of 32 bytes. Four full labels make 4 * 63 + 3 = 255 characters, too long for a name.
    for (const auto &bad :
         {host(""), host("localhost"), host(".a.b"), host("a.b."), host("a..b"), host("-a.b"), host("a-.b"),
          host(label + "a.example"), host("1.2.3.4"), host("é.example"), host("a.b\n"), host("a_b.example"),
          host(QString("%1.%1.%1.%1").arg(label)), host("a.b", {{"ips", nine}}),
          host("a.b", {{"ips", QJsonArray{"192.168.1.1"}}}), host("a.b", {{"spki", QJsonArray{shortPin}}}),
          host("a.b", {{"spki", QJsonArray{pin, pin, pin, pin, pin}}})})
        EXPECT_EQ(offer(++version, {{"hosts", QJsonArray{bad}}}), Rejection::badHosts)
            << bad["host"].toString().toStdString();
}

TEST_F(SignedAPIHostsTest, TakesWhatRepliesCarryInAnyForm)
{
    const auto envelope = signer.envelope(document(1));
    for (const auto &nothing : {QJsonValue(), QJsonValue(7), QJsonValue(" \n"), QJsonValue(QJsonArray{1})})
        hosts.offer(nothing, "api");
    EXPECT_EQ(reports, QStringList());
    hosts.offer(QJsonValue(QString::fromUtf8(envelope)), "config");
    // An envelope may come as text or as a parsed object. Both forms give the same document, so
    // the second offer isn't reported as new.
    hosts.offer(parseJson(envelope), "policy");
    EXPECT_EQ(reports, QStringList("config:1"));
}

TEST_F(SignedAPIHostsTest, SwitchedOffItKnowsAndTakesNothing)
{
    EXPECT_EQ(offer(1), std::nullopt);
    reports.clear();
    hosts.enabled = false;
    EXPECT_FALSE(hosts.current());
    EXPECT_EQ(offer(2), Rejection::unknownKey);
    EXPECT_EQ(reports, QStringList());
}
