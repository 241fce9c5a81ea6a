/*
 * Tests how changes to DNS protection travel from the model to the service and on into the tunnel.
 * The model shows a change at once, sends it, and takes it back if the service refuses; a
 * connected tunnel is then started again with the new rules. The list started holds the rules of
 * each start, so its size counts the starts and its last entry shows what the tunnel knows. Tests
 * shape the course with service.troubles, which delays, refuses or silences answers, and with
 * world.vpn.holdsStarts, which keeps a start pending until finishStart. Later tests cover what is
 * kept offline, what a change of account erases, and how counts are uploaded.
 */
#include "Platform/defaults/Defaults.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/connection/VPNConfigAPI.h"
#include "TAVICore/protection/DNSProtectionDayStore.h"
#include "TAVICore/protection/ProtectionAPI.h"
#include "TAVICore/protection/SafariContentRules.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/protection/DNSProtectionUploader.h"
#include "TAVIONE/protection/SafariBlockerModel.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/signin/AccountData.h"
#include "TAVIONE/tests/ProtectionTest.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"

class ProtectionModelTest : public ProtectionTest {
protected:
    void signInAsAnother()
    {
        APIClient::shared().saveAuthToken(await(api::authWithDevice("77777777-51C6-4E0D", "Other", "macos")).token);
    }
    // The innermost list holds counts by category, with ads first, so block(7) adds seven blocked
    // ads to the current day.
    static void block(qint64 count) { DNSProtectionDayStore::add({{{count}}}); }
    // Refused requests count as well, since this asks how often the service was called.
    int uploads() const { return service.asked(QString(path) + "/stats"); }
};

TEST_F(ProtectionModelTest, ChangesReachTheTunnel)
{
    load();
    ASSERT_TRUE(connect());
    // By then what was loaded has been compared with the tunnel.
    pass(5s);
    // The held start keeps the reconnect open long enough to see reapplying() and the switch while
    // it lasts.
    world.vpn.holdsStarts = true;
    model().toggle(malware, false);
    EXPECT_FALSE(model().isOn(malware));
    pass(1s);
    EXPECT_TRUE(model().reapplying());
    world.vpn.holdsStarts = false;
    world.vpn.finishStart();
    ASSERT_TRUE(passUntil([] { return !model().reapplying(); }));
    EXPECT_FALSE(model().isOn(malware));
    ASSERT_EQ(started.size(), 2);
    // A code is category, then country, the other way round in this text: the star stands for
    // every country and 5 for malware.
    EXPECT_EQ(started.last(), "dns_filter_off_codes = [\"*.5\"]\n");

    model().setCountry(trackers, "us", false);
    pass(1.5s);
    EXPECT_EQ(outcome(model().addException(" https://www.Shop.example/basket")), Result::ok);
    pass(1.5s);
    // Two pauses of 1.5 s have passed, yet nothing restarts, because the second change began the
    // wait anew. Both then go into the third start together.
    EXPECT_FALSE(model().reapplying()) << "changes in a row wait for the last";
    pass(10s);
    ASSERT_EQ(started.size(), 3);
    EXPECT_EQ(started.last(),
              "dns_filter_off_codes = [\"*.5\", \"2.2\"]\n"
              "dns_filter_exceptions = [{ domain = \"shop.example\", ads = true, trackers = true }]\n");
    EXPECT_EQ(model().countriesSummary(), "Trackers: all except United States");
    EXPECT_EQ(events("dns_protection_toggle").value(0).state, "malware");

    // The document takes those lines only with the resolvers that filter.
    auto config = *TrustZuriruConfig::parse(TrustZuriruConfig::addingStoredEntryCredentials(appGroupZuriruConfig()));
    config.dnsFilterRulesToml = started.last();
    EXPECT_TRUE(config.tomlString().contains("shop.example"));
}

TEST_F(ProtectionModelTest, AnExceptionReachesTheTunnelWithoutAFreshConfiguration)
{
    load();
    ASSERT_TRUE(connect());
    // The new rules must not depend on a new configuration, so the restart has to manage with what
    // it already has.
    service.troubles = {{.path = "/vpn/config", .status = 503}};
    EXPECT_EQ(outcome(model().addException("shop.example")), Result::ok);
    EXPECT_TRUE(passUntil([&] { return started.last().contains("shop.example"); }));
    pass(10s);
    // A refusal is known at once, but silence has to be waited out, hence the longer limit of 20 s
    // below.
    service.troubles = {{.path = "/vpn/config", .silent = true}};
    EXPECT_EQ(outcome(model().addException("news.example")), Result::ok);
    EXPECT_TRUE(passUntil([&] { return started.last().contains("news.example"); }, 20s));
}

TEST_F(ProtectionModelTest, AnEntryTakesResolversThatCameAfterItsStartAndNoneOfAFormerAccount)
{
    await(api::fetchVPNConfig());
    ASSERT_TRUE(connect());
    ASSERT_FALSE(TrustZuriruConfig::storedEntryDNS());
    // The resolvers are stored after the tunnel has started, so the running tunnel lacks them.
    // Starting the uploader leads to one restart, and the 10 s that follow show that it isn't
    // repeated.
    storePersonalConfig(outcome(vpn().config().fetchConfigWithRetries(1, "monitor")).config);
    DNSProtectionUploader::shared().start();
    EXPECT_TRUE(passUntil([&] { return started.size() == 2; }));
    pass(10s);
    EXPECT_EQ(started.size(), 2);

    vpn().erasePersonalState();
    EXPECT_FALSE(TrustZuriruConfig::storedEntryDNS());
}

TEST_F(ProtectionModelTest, TheServiceChannelLeavesTheSearchForResolversToTheNextTunnel)
{
    await(api::fetchVPNConfig());
    ASSERT_TRUE(connect());
    // While the service channel is marked active, the tunnel isn't restarted for the sake of
    // resolvers.
    ServiceChannelMarks::update([](auto &marks) { marks.active = true; });
    DNSProtectionUploader::shared().start();
    pass(5s);
    EXPECT_EQ(started.size(), 1);

    ServiceChannelMarks::clear();
    vpn().disconnect(true);
    pass(5s);
    ASSERT_TRUE(connect());
    // The second start is the connect above; the third is the restart that follows once the marks
    // are cleared.
    EXPECT_TRUE(passUntil([&] { return started.size() == 3; }));
    EXPECT_TRUE(TrustZuriruConfig::storedEntryDNS());
}

TEST_F(ProtectionModelTest, AFirstTunnelOnThePersonsOwnLinkIsNotCutForItsResolvers)
{
    DNSProtectionUploader::shared().start();
    ASSERT_TRUE(connect());
    pass(10s);
    // The resolvers do get stored, but the running tunnel is left alone, so the count of starts
    // stays at 1.
    EXPECT_TRUE(TrustZuriruConfig::storedEntryDNS());
    EXPECT_EQ(started.size(), 1);
}

TEST_F(ProtectionModelTest, OfTwoQuickChangesTheLaterStays)
{
    load();
    // The first request goes out under a delay of 3 s and the second without one, so the older
    // answer arrives last. Neither it nor the load in between may turn the switch off again.
    service.troubles = {{.path = path, .delay = 3}};
    model().toggle(ads, false);
    pass(1s);
    service.troubles = {};
    model().toggle(ads, true);
    model().load();
    EXPECT_FALSE(passUntil([] { return !model().isOn(ads); }, 5s)) << "the switch never jumps back";
    EXPECT_EQ(events("dns_protection_toggle").size(), 2);
    EXPECT_EQ(DNSProtectionZuriruRules::load()->offCodes, QStringList());
    // No tunnel was connected, so there was nothing to restart.
    EXPECT_EQ(started.size(), 0);
}

TEST_F(ProtectionModelTest, AChangeDuringAReconnectMakesOneMoreFollow)
{
    load();
    ASSERT_TRUE(connect());
    world.vpn.holdsStarts = true;
    model().toggle(ads, false);
    // The second start is held here, and the next two changes fall into it. They may not start
    // anything themselves until it has finished.
    ASSERT_TRUE(passUntil([&] { return started.size() == 2; }));
    model().toggle(trackers, false);
    model().toggle(mining, false);
    pass(1s);
    EXPECT_TRUE(model().reapplying());
    EXPECT_EQ(started.size(), 2);

    world.vpn.holdsStarts = false;
    world.vpn.finishStart();
    ASSERT_TRUE(passUntil([] { return !model().reapplying(); }));
    // Comparing everything after the second start with a list of one entry checks both that a
    // single start followed and that it carries all three categories.
    EXPECT_EQ(started.mid(2), QStringList{"dns_filter_off_codes = [\"*.1\", \"*.2\", \"*.6\"]\n"});
}

TEST_F(ProtectionModelTest, WhereOnlyTheTunnelReachesTheServiceChangesWaitForItsReturnAndShareTheNext)
{
    load();
    ASSERT_TRUE(connect());
    pass(10s);
    // From here the service is silent whenever the tunnel isn't connected, as in a network where
    // it can be reached through the tunnel alone.
    const auto blocking = world.vpn.observeStatus([this](const QString &, TunnelStatus tunnel) {
        service.troubles = tunnel == TunnelStatus::connected ? QList<Trouble>() : QList<Trouble>{{.silent = true}};
    });
    world.vpn.holdsStarts = true;
    model().toggle(ads, false);
    ASSERT_TRUE(passUntil([&] { return started.size() == 2; }));
    model().toggle(trackers, false);
    // This is sent while the tunnel is down, so the result must stay open instead of failing, and
    // no message may appear. Once the tunnel is back, both changes reach the service and share the
    // third start.
    const auto adding = model().addException("shop.example");
    pass(1s);
    world.vpn.holdsStarts = false;
    world.vpn.finishStart();
    ASSERT_TRUE(passUntil([&] { return adding.isDone(); }, 10s));
    EXPECT_EQ(adding.result(), Result::ok);
    pass(20s);
    EXPECT_FALSE(MacFeedbackCenter::shared().current());
    ASSERT_EQ(started.size(), 3);
    EXPECT_EQ(started.last(),
              "dns_filter_off_codes = [\"*.1\", \"*.2\"]\n"
              "dns_filter_exceptions = [{ domain = \"shop.example\", ads = true, trackers = true }]\n");
}

TEST_F(ProtectionModelTest, AChangeWaitsForTheTunnelAlsoWhenTheFirstAttemptFails)
{
    load();
    ASSERT_TRUE(connect());
    pass(40s, 1s);
    const auto blocking = world.vpn.observeStatus([this](const QString &, TunnelStatus tunnel) {
        service.troubles = tunnel == TunnelStatus::connected ? QList<Trouble>() : QList<Trouble>{{.silent = true}};
    });
    world.vpn.holdsStarts = true;
    model().toggle(ads, false);
    ASSERT_TRUE(passUntil([&] { return started.size() == 2; }));
    const auto adding = model().addException("shop.example");
    pass(1s);
    // The second start fails while starts are still held, so the third one hangs too. The
    // exception must outlast both and is sent after the third has succeeded.
    world.vpn.finishStart(VPNError(VPNError::connectionFailed, "Refused"));
    ASSERT_TRUE(passUntil([&] { return started.size() == 3; }));
    pass(3s);
    world.vpn.holdsStarts = false;
    world.vpn.finishStart();
    ASSERT_TRUE(passUntil([&] { return adding.isDone(); }, 10s));
    EXPECT_EQ(adding.result(), Result::ok);
    pass(20s);
    EXPECT_TRUE(started.last().contains("shop.example"));
}

TEST_F(ProtectionModelTest, NoReconnectCutsAChangeThatIsOnItsWay)
{
    load();
    ASSERT_TRUE(connect());
    pass(10s);
    // The first answer takes 3 s. After 5 s the tunnel must not have been stopped, as that would
    // cut the requests; afterwards one restart carries both changes.
    service.troubles = {{.path = path, .delay = 3}};
    model().toggle(ads, false);
    model().toggle(trackers, false);
    pass(5s);
    EXPECT_TRUE(world.vpn.stops.isEmpty());
    pass(15s);
    EXPECT_EQ(started.mid(1), QStringList{"dns_filter_off_codes = [\"*.1\", \"*.2\"]\n"});
}

TEST_F(ProtectionModelTest, AChangeReachesATunnelThatOthersRaiseOrThatReconnects)
{
    load();
    ASSERT_TRUE(connect());
    pass(10s);
    // Three ways to miss the tunnel follow: it is re-establishing itself when the change comes,
    // the widget is just raising it, or it begins to re-establish itself shortly after the change.
    world.vpn.setReasserting(true);
    model().toggle(ads, false);
    pass(1s);
    world.vpn.setReasserting(false);
    pass(10s);
    EXPECT_TRUE(started.last().contains("*.1"));

    switchInWidget(false);
    pass(10s);
    world.vpn.holdsStarts = true;
    switchInWidget(true);
    pass(1s);
    model().toggle(trackers, false);
    pass(1s);
    world.vpn.holdsStarts = false;
    world.vpn.finishStart();
    pass(10s);
    EXPECT_TRUE(started.last().contains("*.2"));

    // The configuration answers 2 s late, and the tunnel starts to re-establish itself 1 s after
    // the change, so the reconnect can meet it on the way.
    service.troubles = {{.path = "/vpn/config", .delay = 2}};
    model().toggle(mining, false);
    pass(1s);
    world.vpn.setReasserting(true);
    pass(3s);
    world.vpn.setReasserting(false);
    pass(10s);
    EXPECT_TRUE(started.last().contains("*.6"));
}

TEST_F(ProtectionModelTest, AComparisonThatWaitsForAStartGivesWayToTheNext)
{
    // The start never finishes, so both comparisons, 3.5 s apart, find it pending. The second must
    // replace the first and leave the connection attempt as it is.
    world.vpn.holdsStarts = true;
    press();
    for (int comparisons = 0; comparisons < 2; ++comparisons) {
        pass(1s);
        model().reconnectIfBehind();
        pass(2.5s);
    }
    EXPECT_EQ(status(), VPNStatus::connecting);
}

TEST_F(ProtectionModelTest, AFailedChangeIsTakenBackAndTold)
{
    load();
    service.troubles = {{.path = path, .status = 429}};
    model().toggle(adult, true);
    model().setCountry(ads, "de", false);
    // Both changes return to their former values: adult off, and ads from Germany blocked.
    ASSERT_TRUE(passUntil([] { return !model().isOn(adult) && model().countryBlocks(ads, "de"); }));
    ASSERT_TRUE(MacFeedbackCenter::shared().current());
    EXPECT_EQ(MacFeedbackCenter::shared().current()->message, localized("too_many_requests"));
}

TEST_F(ProtectionModelTest, AnExceptionIsRefusedWithItsReason)
{
    // Before the state is loaded there is nothing to add to, so this fails.
    EXPECT_EQ(outcome(model().addException("a.example")), Result::failed);
    load();
    EXPECT_EQ(outcome(model().addException("no site")), Result::invalid);
    // The service's 400 and 409 become results that speak for themselves. For 429 the reason is
    // kept in lastError, which the other two leave empty.
    for (const auto &[status, result] :
         {std::pair{400, Result::invalid}, {409, Result::limit}, {429, Result::failed}}) {
        service.troubles = {{.path = path, .status = status, .error = "No"}};
        EXPECT_EQ(outcome(model().addException("a.example")), result) << status;
        EXPECT_EQ(model().lastError().has_value(), result == Result::failed) << status;
    }
    service.troubles = {};
    // A subdomain counts as an entry of its own, so these five fill the list.
    for (const auto *domain : {"a.example", "sub.a.example", "c.example", "d.example", "e.example"})
        EXPECT_EQ(outcome(model().addException(domain)), Result::ok);
    EXPECT_EQ(outcome(model().addException("WWW.a.example")), Result::duplicate);
    EXPECT_EQ(outcome(model().addException("f.example")), Result::limit);
    EXPECT_FALSE(model().exceptionBusy());
}

TEST_F(ProtectionModelTest, UndoingARemovalRestoresTheExceptionAsItWas)
{
    // Added through the API, because addException allows ads and trackers alike, and the undo must
    // show that it brings back the false.
    await(api::addDNSProtectionException({.domain = "a.example", .trackers = false}, "en"));
    load();
    ASSERT_EQ(model().exceptions().size(), 1);
    model().deleteException(model().exceptions().first());
    pass(3.5s);
    ASSERT_TRUE(model().toast() && model().exceptions().isEmpty());
    model().undoToast();
    ASSERT_TRUE(passUntil([] { return !model().exceptions().isEmpty(); }));
    EXPECT_FALSE(model().exceptions().first().trackers);

    EXPECT_EQ(outcome(model().allowSite("www.b.example")), Result::ok);
    // Had the first toast's time run on, it would end within these 3 s and take the second toast
    // with it. The second is gone after 4.5 s of its own.
    pass(3s);
    ASSERT_TRUE(model().toast()) << "each toast has its own time";
    EXPECT_EQ(model().toast()->domain, "b.example");
    pass(1.5s);
    EXPECT_FALSE(model().toast());
}

TEST_F(ProtectionModelTest, OfflineTheLastStateOfThisAccountShows)
{
    load();
    model().toggle(adult, true);
    pass(1s);
    block(7);
    service.troubles = {{.cutAfter = 0}};
    // A second model plays the next run of the program: it has nothing in memory and must take its
    // state from what was stored.
    DNSProtectionModel nextRun;
    nextRun.load();
    ASSERT_TRUE(passUntil([&] { return !nextRun.isLoading(); }));
    EXPECT_EQ(nextRun.lastError(), localized("connection_failed"));
    EXPECT_TRUE(nextRun.isOn(adult));
    ASSERT_EQ(nextRun.days().size(), 7);
    EXPECT_EQ(nextRun.days().last().counts[ads], 7);

    APIClient::shared().saveAuthToken("another");
    // The stored state belongs to the account of its token, so another token finds none.
    EXPECT_FALSE(DNSProtectionModel().state());
}

TEST_F(ProtectionModelTest, NothingOfTheFormerAccountIsLeft)
{
    load();
    outcome(SafariBlockerModel::shared().refresh(false));
    outcome(model().allowSite("private.example"));
    block(3);
    DNSBlockedSitesStore::record({{"ads.example", "1.1"}});
    load();
    const auto list = [] { return SafariContentRules::rulesForExtension(SafariContentRules::Blocker::ads); };
    ASSERT_TRUE(list().contains("private"));
    // Both changes are still on their way when the account changes. The 10 s after the erasure
    // give their late answers time to arrive, and these must not bring anything back.
    service.troubles = {{.path = path, .delay = 3}};
    model().toggle(ads, false);
    model().toggle(trackers, false);
    pass(1s);
    service.troubles = {};

    signInAsAnother();
    forgetAccountData();
    EXPECT_FALSE(model().toast());
    pass(10s);
    EXPECT_FALSE(model().state() || DNSProtectionZuriruRules::load() || list().contains("private"));
    EXPECT_FALSE(Defaults::standard().has("offline.dnsProtectionState.v1"));
    EXPECT_TRUE(model().blockedSites().isEmpty() && DNSBlockedSitesStore::entries().isEmpty());
    EXPECT_EQ(model().days().last().counts[ads], 0);

    load();
    // The new account shows its own state from the service, without the switches or exceptions of
    // the former one.
    EXPECT_TRUE(model().isOn(ads) && model().isOn(trackers) && model().exceptions().isEmpty());
}

TEST_F(ProtectionModelTest, AnAnswerAfterTheSessionHasEndedIsDropped)
{
    load();
    service.troubles = {{.path = path, .delay = 3}};
    model().toggle(ads, false);
    pass(1s);
    // The session ends after 1 s and the answer comes after 3 s. The switch goes back, no rules
    // are stored, and nobody is told of an error.
    AccountEpoch::advance();
    pass(5s);
    EXPECT_TRUE(model().isOn(ads));
    EXPECT_EQ(DNSProtectionZuriruRules::load()->offCodes, QStringList());
    EXPECT_FALSE(MacFeedbackCenter::shared().current());
}

TEST_F(ProtectionModelTest, CountsGoToTheServiceAtMostOnceAMinute)
{
    vpn();
    DNSProtectionUploader::shared().start();
    block(3);
    // The first upload is refused but still uses up its minute, so becoming active again sends
    // nothing.
    service.troubles = {{.path = path, .status = 429}};
    ASSERT_TRUE(connect());
    pass(1s);
    EXPECT_EQ(uploads(), 1);
    service.troubles = {};
    post(AppDidBecomeActive{});
    // Setting the clock back an hour must not stretch the wait. If the minute were measured by
    // that clock, the second upload below would be missing.
    world.clock.jump(-1h);
    pass(60s, 5s);
    EXPECT_EQ(uploads(), 1);

    post(AppDidBecomeActive{});
    pass(61s, 5s);
    post(AppDidBecomeActive{});
    pass(1s);
    // The second upload delivers the 3 counts that were refused. Becoming active once more after
    // that finds nothing new to send.
    EXPECT_EQ(uploads(), 2) << "what the service has is not sent again";

    block(2);
    pass(1h, 30s);
    EXPECT_EQ(uploads(), 3);
    load();
    // The service has 3 from the repeated upload and 2 from the third, with nothing counted twice.
    EXPECT_EQ(model().state()->total[ads], 5);
}
