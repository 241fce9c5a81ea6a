#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/testing/AssigningServiceTest.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/ZuriruConnectResult.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "ZuriruExt/assignment/AssignmentPoller.h"
#include "ZuriruExt/assignment/RecordAppliedNode.h"

namespace {

class AssignmentTest : public AssigningServiceTest {
protected:
    AssignmentTest()
    {
        recordAppliedNode(running, {}, "app_config", log);
        answer("/vpn/assignment", {{"refetchConfig", true}, {"reconnect", "now"}});
    }

    /// Starts a poller, and lets its first poll run until it says this.
    void pollUntil(const QString &said)
    {
        lines.clear();
        poller.emplace(hooks);
        world.advance(9.7s);
        EXPECT_TRUE(waitUntil([&] { return hasLogged(said); })) << qPrintable(said + ":\n" + lines.join('\n'));
    }

    int cancels = 0;
    const AssignmentHooks hooks{log, [this] { cancels += PlannedTeardown::isYoungerThan(10s); }};
    std::optional<AssignmentPoller> poller;
};

} // namespace

TEST_F(AssignmentTest, ThePollerFollowsThePeriodAndTheNamesOfTheService)
{
    answer("/vpn/assignment",
           {{"appliedGroup", "de"}, {"locationsVersion", "7"}, {"policy", QJsonObject{{"assignmentPollSec", 100}}}});
    pollUntil("assignment unchanged");
    EXPECT_EQ(mappedGroup("OLD.example"), "de");
    EXPECT_EQ(ServerLocationsVersion::stored(), "7");

    world.keychain.locked = true;
    world.advance(1000s);
    EXPECT_NEAR(lines.filter("no token").size(), 10, 2);
    world.keychain.locked = false;

    answer("/vpn/assignment", {});
    pollUntil("assignment unchanged");
    EXPECT_EQ(service.requests.last().url, "/api/mobile/vpn/assignment?applied=de&appliedHost=Old.example");
    EXPECT_EQ(ServerLocationsVersion::stored(), "");
}

TEST_F(AssignmentTest, ATunnelIsDroppedOnlyWhenItWillBeRaisedAgain)
{
    pollUntil("on-demand is unknown");
    EXPECT_EQ(PendingAssignment::stored()->config, assigned);
    EXPECT_EQ(PendingAssignment::stored()->source, "poll");
    OnDemandArmed::note(false);
    pollUntil("on-demand is disarmed");
    EXPECT_EQ(cancels, 0);

    OnDemandArmed::note(true);
    ClientPolicy::absorb({{"reconnectsPerHourMax", 1}});
    pollUntil("dropping the tunnel");
    pollUntil("hourly budget spent");
    answer("/vpn/assignment", {{"refetchConfig", true}, {"reconnect", "Now"}});
    pollUntil("(reconnect=next)");
    EXPECT_EQ(cancels, 1);
}

TEST_F(AssignmentTest, AVerdictThatNoLongerFitsIsNotStored)
{
    const std::pair<QString, std::function<void()>> cases[] = {
        {"already running", [&] { answers["/list"].body = "tt://bo:y@OLD.example"; }},
        {"rebuilt on another config", [&] { recordAppliedNode("tt://third.example", {}, "app_config", log); }},
        {"on the service channel", [&] { TunnelConfigFile::write(channel); }},
    };
    for (const auto &[said, change] : cases) {
        beforeAnswer = [&](const QString &) { change(); };
        pollUntil(said);
        EXPECT_FALSE(PendingAssignment::stored()) << qPrintable(said);
    }
    pollUntil("not asking for an assignment");

    TunnelConfigFile::remove();
    beforeAnswer = [](const QString &path) {
        if (path == "/list")
            SharedAuthKeychain::deleteToken();
    };
    pollUntil("subscription fetch failed");
    EXPECT_FALSE(PendingAssignment::stored());
}

TEST_F(AssignmentTest, AServiceWithoutTheCheapQuestionIsAskedForTheConfiguration)
{
    answers.remove("/vpn/assignment");
    answer("/vpn/config",
           {{"assignment", QJsonObject{{"group", "nl"}}}, {"subscriptionUrl", service.url("/list", "api.example")}});
    pollUntil("assignment stored");
    EXPECT_TRUE(hasLogged("blip"));
    pollUntil("assignment stored");
    EXPECT_TRUE(hasLogged("period changed 600s → 1800s"));

    service.requests.clear();
    PendingAssignment::drop();
    AppliedNode::setGroup("nl");
    answer("/vpn/config",
           {{"assignment", QJsonObject{{"group", "nl"}}}, {"policy", QJsonObject{{"trafficCheckSec", 4}}}});
    pollUntil("absorbed policy");
    EXPECT_FALSE(hasLogged("no subscription url"));
    EXPECT_EQ(service.requests.size(), 1);

    world.clock.jump(6h);
    answer("/vpn/assignment", {});
    pollUntil("assignment unchanged");
}

TEST_F(AssignmentTest, ARejectedTokenRestsForHalfAnHour)
{
    answers["/vpn/assignment"].status = 403;
    pollUntil("backing off");
    EXPECT_EQ(takeEvents(), QStringList{"assignment_poll poll unauthorized"});
    pollUntil("rejected the token — skipping");
    world.clock.jump(30min);
    pollUntil("backing off");
    world.clock.jump(-24h);
    pollUntil("backing off");
}

TEST_F(AssignmentTest, ThePollerGoesOnWithoutTheDirectAddress)
{
    AppGroup::defaults().set("vpnBackendDirectIP", "127.0.0.2");
    pollUntil("on-demand is unknown");
    EXPECT_TRUE(hasLogged("127.0.0.2 did not answer"));
}

TEST_F(AssignmentTest, AChangeOfNodeIsToldWithItsCause)
{
    recordAppliedNode(running, PendingAssignment(), "app_config", log);
    recordAppliedNode("{}", {}, "app_config", log);
    recordAppliedNode("tt://a", PendingAssignment(), "app_config", log);
    recordAppliedNode("tt://b", PendingAssignment{.source = "evacuation"}, "app_config", log);
    recordAppliedNode("tt://c", PendingAssignment{.source = "direct_return"}, "app_config", log);
    recordAppliedNode("tt://d", {}, "entry_replaced", log);
    EXPECT_EQ(takeEvents(),
              (QStringList{"server_change_applied poll moved a", "replacement_applied evacuation moved b",
                           R"(node_changed_local direct_return c {"from":"b","to":"c"})",
                           R"(node_changed_local entry_replaced d {"from":"c","to":"d"})"}));
}

TEST_F(AssignmentTest, AReturnToTheDirectEntryIsKeptOnlyWithTraffic)
{
    VPNEntries::shared().save({.credentials = {{"u", "p"}}, .relays = {{1, "192.0.2.9:443"}}});
    const struct {
        double returnAge, resultAge;
        QString result, address;
        bool armed, pauses, cancels;
    } cases[] = {
        {299, 299, "usable", "192.0.2.1:443", true, false, false},
        {0, 0, "usable", "192.0.2.9:443", true, true, false},
        {0, 1, "usable", "192.0.2.1:443", true, true, true},
        {0, 0, "no_traffic", "192.0.2.1:443", true, true, true},
        {0, 0, "no_traffic", "192.0.2.1:443", false, true, false},
        {300, 0, "no_traffic", "192.0.2.1:443", true, false, false},
    };
    auto &defaults = AppGroup::defaults();
    for (const auto &given : cases) {
        SCOPED_TRACE(&given - cases);
        cancels = 0;
        defaults.remove("vpnDirectReturnPausedUntil");
        defaults.set("vpnDirectReturnVerifyAt", world.clock.now() - given.returnAge);
        ZuriruConnectResult{.result = given.result, .at = world.clock.now() - given.resultAge}.store();
        ZuriruEntryRecord::writeLastEntry({given.address});
        OnDemandArmed::note(given.armed);

        const DirectReturnWatch watch(hooks);
        world.advance(90s);
        EXPECT_FALSE(defaults.has("vpnDirectReturnVerifyAt"));
        EXPECT_EQ(defaults.has("vpnDirectReturnPausedUntil"), given.pauses);
        EXPECT_EQ(cancels, given.cancels);
    }
}
