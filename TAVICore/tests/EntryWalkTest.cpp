#include "TAVICore/catalogue/EntryWalk.h"

#include <gtest/gtest.h>

namespace {

/// Two entries a location, each with one address; entry 12 is for manual choice, 21 speaks HTTP/3 too.
VPNEntriesBlock block()
{
    const auto entry = [](qint64 id, const QString &group, bool manualOnly = false) {
        return VPNEntry{.id = id,
                        .group = group,
                        .name = QString("n%1.example").arg(id),
                        .addresses = {QString("192.0.2.%1:443").arg(id), "name.example:443"},
                        .manualOnly = manualOnly};
    };
    return {.v = 5,
            .entries = {entry(10, "DE"), entry(11, "de"), entry(12, "de", true), entry(20, "fr"), entry(21, "fr")},
            .order = {21, 20, 11, 10, 12},
            .quic = {21}};
}

const VPNRelay relay{1, "198.51.100.1:443"};

QString show(const std::vector<EntryWalk::Step> &steps)
{
    QStringList shown;
    for (const auto &step : steps) {
        shown << QString("%1:%2%3%4")
                     .arg(QString::number(step.tier), QString::number(step.entry.id), step.h3 ? "h3" : "",
                          step.relay ? "r" : "");
    }
    return shown.join(' ');
}

/// Takes the next step, as a connect does.
qint64 takeNext(EntryWalk &walk)
{
    const auto step = walk.next();
    if (!step)
        return 0;
    walk.markTried(*step);
    return step->entry.id;
}

} // namespace

TEST(EntryWalk, OrdersStepsByWhatIsKnown)
{
    const QString good = "20|192.0.2.20:443|h2";
    struct {
        const char *what;
        std::function<void(VPNEntriesBlock &)> change;
        EntryWalk::Circumstances known;
        const char *plan;
    } const cases[] = {
        {"automatic", {}, {}, "4:21 4:21h3 4:20 4:11 4:10"},
        {"from home", {}, {.home = "De"}, "1:11 1:10 4:21 4:21h3 4:20"},
        {"picked", {}, {.group = "De", .pickAllowed = true}, "1:11 1:10 1:12 4:21 4:21h3 4:20"},
        {"picked in vain", {}, {.group = "de", .home = "fr"}, "1:21 1:21h3 1:20 4:11 4:10"},
        {"picked and gone", {}, {.group = "us", .home = "fr", .pickAllowed = true}, "1:21 1:21h3 1:20 4:11 4:10"},
        {"remembered", {}, {.home = "de", .remembered = {good, "10|192.0.2.10:443|h2"}}, "1:10 1:11 3:20 4:21 4:21h3"},
        {"failed", {}, {.home = "fr", .failedAt = {{21, 9.0}, {20, 5.0}}, .failedH3 = {21}}, "4:11 4:10 1:20 1:21"},
        {"good, then failed",
         {},
         {.remembered = {good}, .failedAt = {{20, 9.0}}, .goodAt = {{good, 5.0}}},
         "4:21 4:21h3 4:11 4:10 3:20"},
        {"failed, then good",
         {},
         {.remembered = {good}, .failedAt = {{20, 5.0}}, .goodAt = {{good, 9.0}}},
         "3:20 4:21 4:21h3 4:11 4:10"},
        {"blocked", [](auto &block) { block.directBlocked = {21, 11}; }, {.home = "fr"}, "1:20 4:10"},
        {"relayed",
         [](auto &block) {
             block.relays = {relay};
             block.relayDead = {{"1", {20, 21}}};
         },
         {.home = "de", .directFailed = {{10, 1.0}, {20, 1.0}}},
         "1:11 2:11r 2:10r 4:21 4:21h3 4:20"},
        {"one location that is down",
         [](auto &block) { block.relays = {relay}; },
         {.home = "de", .directFailed = {{10, 1.0}, {11, 1.0}, {12, 1.0}}},
         "2:11r 2:10r 4:21 4:21h3 4:20 5:21r 5:20r"},
        {"a network that blocks the direct way",
         [](auto &block) { block.relays = {relay}; },
         {.home = "de", .directFailed = {{11, 1.0}, {12, 1.0}, {20, 1.0}}},
         "1:10 2:11r 2:10r 5:21r 5:20r 4:21 4:21h3"},
        {"several that are down, and no relay",
         {},
         {.home = "de",
          .failedAt = {{11, 5.0}, {10, 6.0}, {20, 7.0}},
          .directFailed = {{11, 5.0}, {10, 6.0}, {20, 7.0}},
          .now = 9},
         "4:21 4:21h3 1:11 1:10 4:20"},
        {"several that are down, and a relay that reaches none",
         [](auto &block) {
             block.relays = {relay};
             block.relayDead = {{"1", {10, 11, 20, 21}}};
         },
         {.home = "de",
          .failedAt = {{11, 5.0}, {10, 6.0}, {20, 7.0}},
          .directFailed = {{11, 5.0}, {10, 6.0}, {20, 7.0}},
          .now = 9},
         "4:21 4:21h3 1:11 1:10 4:20"},
        {"one that did so earlier",
         [](auto &block) { block.relays = {relay}; },
         {.home = "fr",
          .remembered = {"10|192.0.2.10:443|h2"},
          .directFailed = {{20, 1.0}, {21, 1.0}, {11, 1.0}},
          .goodAt = {{"10|192.0.2.10:443|h2", 5.0}}},
         "2:21r 2:20r 3:10 5:11r 5:10r"},
        {"relays only",
         [](auto &block) {
             block.relayForced = true;
             block.relays = {relay};
         },
         {.home = "fr"},
         "2:21r 2:20r 5:11r 5:10r"},
        {"failed over the only relay",
         [](auto &block) {
             block.relayForced = true;
             block.relays = {relay};
         },
         {.home = "fr",
          .failedAt = {{21, 5.0}, {20, 5.0}},
          .failedOverRelay = {{21, 5.0}},
          .failedRelay = {relay.addr},
          .now = 9},
         "2:20r 5:11r 5:10r 2:21r"},
    };
    for (const auto &given : cases) {
        auto entries = block();
        if (given.change)
            given.change(entries);
        EXPECT_EQ(show(EntryWalk::plan(entries, given.known).plan()), QString(given.plan)) << given.what;
    }
}

TEST(EntryWalk, ARememberedRelayIsForgottenInTime)
{
    auto entries = block();
    entries.relayForced = true;
    entries.relays = {relay, {2, "198.51.100.2:443"}};
    entries.relayDrain = {2};
    const QString key = "10|198.51.100.1:443|h2";
    EntryWalk::Circumstances known{.remembered = {key}, .goodAt = {{key, 100.0}}, .relayTtl = 50.0, .now = 150.0};
    const auto walk = EntryWalk::plan(entries, known);
    EXPECT_EQ(show(walk.plan()), "3:10r 5:21r 5:20r 5:11r");
    EXPECT_EQ(walk.relayDrainSkipped, 4);
    known.now = 151;
    EXPECT_EQ(show(EntryWalk::plan(entries, known).plan()), "5:21r 5:20r 5:11r 5:10r");
}

TEST(EntryWalk, StaysInItsTierForAllButTheDead)
{
    auto walk = EntryWalk::plan(block(), {.home = "de"});
    const auto wave = walk.toProbe(3, 3);
    EXPECT_EQ(show(wave), "1:11 1:10 4:21");
    walk.noteWave(
        wave, {{"192.0.2.11:443", "n11.example", false, {}, {}}, {"192.0.2.21:443", "n21.example", true, {}, "eth0"}});
    EXPECT_EQ(show(walk.toProbe(3, 3)), "4:20");
    EXPECT_EQ(walk.probeInterface, "eth0");
    EXPECT_EQ(walk.probeVerdict(wave[1]), "late");
    EXPECT_TRUE(walk.probeDead(wave[0]));

    QList<qint64> taken;
    while (const auto id = takeNext(walk))
        taken << id;
    EXPECT_EQ(taken, QList<qint64>({10, 21, 21, 20, 11}));
}

TEST(EntryWalk, GoesOverRelaysFirstWhereNothingElseAnswers)
{
    auto entries = block();
    entries.relays = {relay};
    for (const bool isDirectBlocked : {true, false}) {
        // The relay has failed before, maybe for the sake of a node behind it.
        auto walk = EntryWalk::plan(entries, {.home = "de", .failedRelay = {relay.addr}, .now = 100});
        const auto wave = walk.toProbe(3, 16);
        QList<EntryProbe::Answer> answers;
        for (const auto &step : wave) {
            if (step.relay || (!isDirectBlocked && step.entry.id == 20))
                answers << EntryProbe::Answer{step.address, step.entry.name, true, {}, {}};
        }
        walk.noteWave(wave, answers);
        EXPECT_EQ(bool(walk.next()->relay), isDirectBlocked);
    }
}

TEST(EntryWalk, OffersAStalledStepOnceMore)
{
    auto walk = EntryWalk::plan(block(), {.home = "de"});
    EXPECT_FALSE(walk.retryStalled());
    EXPECT_EQ(takeNext(walk), 11);
    EXPECT_TRUE(walk.retryStalled());
    EXPECT_EQ(walk.remaining(), 5);
    EXPECT_EQ(takeNext(walk), 11);
    EXPECT_FALSE(walk.retryStalled());
    EXPECT_EQ(takeNext(walk), 10);
}

TEST(EntryWalk, EndsWithTheReserve)
{
    auto walk = EntryWalk::plan(block(), {.group = "de", .pickAllowed = true});
    while (takeNext(walk)) {}
    EXPECT_TRUE(walk.needsReserve());
    EXPECT_FALSE(walk.exhausted());
    const VPNEntry reserve{.id = 90, .name = "r.example", .addresses = {"192.0.2.90:443"}};
    walk.appendReserve({block().entries[0], reserve}, 3, {});
    walk.appendReserve({reserve}, 4, {});
    EXPECT_EQ(walk.reserveV, 3);
    EXPECT_FALSE(walk.needsReserve());
    EXPECT_EQ(takeNext(walk), 90);
    EXPECT_FALSE(walk.retryStalled());
    EXPECT_TRUE(walk.exhausted());
}

TEST(EntryWalk, GrowsWithTheEntriesAlone)
{
    auto entries = block();
    entries.relayForced = true;
    for (int id = 0; id < 1000; ++id)
        entries.relays << VPNRelay{id, QString("198.51.100.1:%1").arg(id + 1)};
    const auto walk = EntryWalk::plan(entries, {.remembered = {"10|198.51.100.1:900|h2"}});
    EXPECT_EQ(walk.remaining(), 4 * 8);
    EXPECT_EQ(walk.next()->address, "198.51.100.1:900");
}
