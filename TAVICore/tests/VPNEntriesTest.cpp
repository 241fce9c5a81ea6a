#include "TAVICore/catalogue/VPNEntries.h"

#include "Platform/json/Json.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/values/Messages.h"
#include "TAVICore/catalogue/SignedVPNEntries.h"
#include "TAVICore/testing/DocumentSigner.h"

#include <gtest/gtest.h>

namespace {

class VPNEntriesTest : public testing::Test {
protected:
    static VPNEntriesBlock block()
    {
        return {.v = 5,
                .credentials = VPNEntriesCredentials{"user", "secret"},
                .entries = {{.id = 1, .group = "de", .name = "a"},
                            {.id = 2, .group = "fr", .name = "b"},
                            {.id = 3, .group = "fr", .name = "c", .manualOnly = true}},
                .order = {1, 2, 3}};
    }
    static QList<qint64> ids(const QList<VPNEntry> &entries)
    {
        QList<qint64> ids;
        for (const auto &entry : entries)
            ids << entry.id;
        return ids;
    }

    TestWorld world;
    VPNEntries &entries = VPNEntries::shared();
};

} // namespace

TEST_F(VPNEntriesTest, KeepsCredentialsInTheKeychainAlone)
{
    EXPECT_FALSE(entries.current());
    EXPECT_TRUE(entries.save(block()));
    EXPECT_FALSE(entries.storedBlock()->credentials);
    EXPECT_EQ(entries.current()->credentials->password, "secret");

    world.keychain.locked = true;
    EXPECT_FALSE(entries.current());
    EXPECT_FALSE(entries.save(block()));
    world.keychain.locked = false;
    entries.clear();
    EXPECT_FALSE(entries.storedBlock());
}

TEST_F(VPNEntriesTest, TakesInWhatTheServiceTells)
{
    const char *const whole = R"({"v": 6, "entries": [{"id": 4, "name": "d", "addresses": []}], "order": [4],
                                  "credentials": {"username": "u", "password": "p"}, "reconnect": "now"})";
    EXPECT_FALSE(entries.apply(R"({"unchanged": true})", 200));
    EXPECT_EQ(entries.apply(whole, 200)->kind, VPNEntriesUpdate::changed);
    EXPECT_EQ(entries.current()->credentials->username, "u");

    const auto unchanged =
        entries.apply(R"({"unchanged": true, "v": 6, "directBlocked": [4], "reconnect": "next"})", 200);
    EXPECT_EQ(unchanged->kind, VPNEntriesUpdate::unchanged);
    EXPECT_EQ(unchanged->reconnect, "next");
    EXPECT_TRUE(entries.storedBlock()->isDirectBlocked(4, "wifi"));
    EXPECT_EQ(entries.listsAge(), 0);

    EXPECT_FALSE(entries.apply(R"({"unchanged": true, "v": 7})", 200));
    EXPECT_FALSE(entries.apply(R"({"v": 7, "order": []})", 200));
    EXPECT_FALSE(entries.apply(whole, 500));
    EXPECT_FALSE(entries.apply(R"({"error": "other"})", 403));
    EXPECT_EQ(entries.apply(R"({"error": "zuriru_required"})", 403)->kind, VPNEntriesUpdate::zuriruRequired);
    EXPECT_EQ(entries.storedBlock()->v, 6);
}

TEST_F(VPNEntriesTest, TellsWhenTheDeviceIsSeenInAnotherCountry)
{
    QStringList moves;
    const auto seen = observe<RegionChanged>([&](const RegionChanged &move) { moves << move.previous + move.country; });
    for (const auto *country : {" de ", "DE", "Germany", "fr"})
        EXPECT_FALSE(entries.apply(VPNNetListsResponse{.country = country}));
    settle();
    EXPECT_EQ(moves, QStringList("DEFR"));
}

TEST_F(VPNEntriesTest, RemembersEachFailureForItsTimeAndWay)
{
    entries.noteAttempt(1, false, {});
    entries.markFailed(1, "wifi");
    entries.noteAttempt(2, true, {});
    entries.markFailed(2, "wifi");
    entries.noteAttempt(3, false, VPNRelay{7, "198.51.100.1:443"});
    entries.markFailed(3, "mobile");
    EXPECT_EQ(entries.recentlyFailedAt().size(), 3);
    EXPECT_EQ(entries.recentlyDirectFailed("wifi").keys(), QList<qint64>({1}));
    EXPECT_TRUE(entries.recentlyDirectFailed("mobile").isEmpty());
    EXPECT_EQ(entries.recentlyFailedH3(), QSet<qint64>({2}));
    EXPECT_EQ(entries.recentlyFailedRelay(), QSet<QString>({"198.51.100.1:443"}));
    EXPECT_EQ(entries.recentlyFailedOverRelay().keys(), QList<qint64>({3}));

    entries.confirmGood("3|198.51.100.1:443|h2", "mobile");
    EXPECT_TRUE(entries.recentlyFailedRelay().isEmpty());
    entries.clearFailed(2);
    EXPECT_FALSE(entries.recentlyFailedAt().contains(2));
    world.advance(600s);
    EXPECT_TRUE(entries.recentlyFailedAt().isEmpty());
    EXPECT_EQ(entries.recentlyDirectFailed("wifi").size(), 1);
    world.advance(1200s);
    EXPECT_TRUE(entries.recentlyDirectFailed("wifi").isEmpty());
}

TEST_F(VPNEntriesTest, BlamesNoRelayForAnotherEntryAndNobodyWithoutANetwork)
{
    entries.noteAttempt(3, false, VPNRelay{7, "198.51.100.1:443"});
    entries.markFailed(1, "wifi");
    EXPECT_TRUE(entries.recentlyFailedRelay().isEmpty());

    world.network.path = NetworkPath();
    entries.markFailed(3, "wifi");
    EXPECT_EQ(entries.recentlyFailedAt().keys(), QList<qint64>{1});
}

TEST_F(VPNEntriesTest, AStepIsGoodOnceItsTunnelHasProvedUsable)
{
    entries.noteGoodCandidate(1, "192.0.2.1:443", true, "mobile");
    EXPECT_TRUE(entries.goodKeys("mobile").isEmpty());
    entries.confirmGood({}, "wifi");
    entries.confirmGood("1|192.0.2.1:443|h3", {});
    entries.confirmGood("1|192.0.2.1:443|h3", {}); // the other program
    entries.confirmGood("2|192.0.2.2:443|h2", "wifi");
    EXPECT_EQ(entries.goodKeys("mobile"), QStringList("1|192.0.2.1:443|h3"));
    EXPECT_EQ(entries.goodSavedAt("wifi").value("2|192.0.2.2:443|h2"), world.clock.now());
    const auto log = entries.drainGoodLog();
    ASSERT_EQ(log.size(), 2);
    EXPECT_TRUE(log[0].entryId == 1 && log[0].h3 && log[0].net == "mobile");
    EXPECT_TRUE(entries.drainGoodLog().isEmpty());

    // What was noted while the clock ran ahead would count for a year.
    entries.markFailed(1, "wifi");
    world.clock.jump(-365 * 24h);
    EXPECT_TRUE(entries.goodKeys("mobile").isEmpty());
    EXPECT_TRUE(entries.recentlyFailedAt().isEmpty());
}

TEST_F(VPNEntriesTest, OffersManualEntriesOnlyToWhoPickedThem)
{
    EXPECT_EQ(ids(VPNEntries::attemptOrder(block(), {}, {}, false, false)), QList<qint64>({1, 2}));
    EXPECT_EQ(ids(VPNEntries::attemptOrder(block(), "FR", {{2, 9.0}}, true, true)), QList<qint64>({3, 2, 1}));
    EXPECT_EQ(VPNEntries::pickExtraCount(block(), "fr", true), 1);
    EXPECT_EQ(VPNEntries::pickExtraCount(block(), "fr", false), 0);
}

TEST_F(VPNEntriesTest, AReserveListCountsOnlyWhenTheServiceSignedIt)
{
    const DocumentSigner signer;
    auto &reserve = SignedVPNEntries::shared();
    const auto list = [](const QString &address) {
        return QJsonObject{
            {"purpose", "tavi-vpn-entries"},
            {"v", 2},
            {"expires", TestClock::start + 60},
            {"entries", QJsonArray{QJsonObject{{"id", 9}, {"name", "r"}, {"addresses", QJsonArray{address}}}}}};
    };
    EXPECT_EQ(reserve.offer(signer.envelope(list("10.0.0.1:443")), "api"), Rejection::badHosts);
    auto unsigned_ = parseJson(signer.envelope(list("1.1.1.1:443"))).toObject();
    unsigned_["sig"] = QString::fromLatin1(signer.backup.sign("another").toBase64());
    EXPECT_EQ(reserve.offer(printJson(unsigned_), "api"), Rejection::badSignature);
    EXPECT_EQ(reserve.offer(signer.envelope(list("1.1.1.1:443")), "api"), std::nullopt);
    EXPECT_EQ(ids(reserve.current()->entries), QList<qint64>({9}));
    world.advance(60s);
    EXPECT_FALSE(reserve.current());
}
