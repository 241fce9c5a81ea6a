#include "Platform/files/Files.h"
#include "Platform/testing/TestBrowser.h"
#include "Platform/texts/Texts.h"
#include "TAVIONE/protection/ProtectionSafariModel.h"
#include "TAVIONE/tests/ProtectionTest.h"

#include <ctime>
#include <iostream>

class ContentBlockerTest : public ProtectionTest {
protected:
    using Blocker = SafariBlockerModel::Blocker;
    using Status = SafariBlockerModel::Status;

    int fetches() const { return service.asked(QString(path) + "/safari-rules"); }
    QByteArray inBrowser() const { return Files::read(QUrl(browser.lists.value(0)).toLocalFile()).value_or(""); }

    SafariBlockerModel &blocker = SafariBlockerModel::shared();
    TestBrowser &browser = TestBrowser::shared();
};

TEST_F(ContentBlockerTest, TheBrowserGetsAListAtThePersonsPressAndThenFollowsTheProtection)
{
    load();
    outcome(blocker.refresh(false));
    EXPECT_EQ(browser.lists, QStringList());
    EXPECT_EQ(blocker.status(), Status::off);

    outcome(blocker.setEnabled(Blocker::ads, true));
    EXPECT_EQ(blocker.status(), Status::partialAds);
    EXPECT_TRUE(inBrowser().contains(R"(ads\\.example\\.com)"));

    outcome(model().addException("example.com"));
    drain();
    EXPECT_EQ(inBrowser(), SafariContentRules::emptyListJSON);
}

TEST_F(ContentBlockerTest, WhatTheProtectionHasOffIsNotSaidToBeBlockedInTheBrowser)
{
    load();
    outcome(blocker.refresh(false));
    for (const auto list : {Blocker::ads, Blocker::trackers})
        outcome(blocker.setEnabled(list, true));
    ProtectionSafariModel page;
    EXPECT_EQ(page.detail(), localized("protection_sf_on_s"));
    for (const auto &[kind, text] : {std::pair(DNSProtectionCategory::ads, "protection_sf_row_partial_trk"),
                                     {DNSProtectionCategory::trackers, "protection_country_both_off"}}) {
        model().toggle(kind, false);
        pass(1s);
        EXPECT_EQ(page.detail(), localized(text));
        EXPECT_EQ(blocker.statusLine(), localized(text));
    }
    EXPECT_TRUE(page.bothOn()) << "in the browser";
}

TEST_F(ContentBlockerTest, RulesAreFetchedEverySixHoursAndWrittenOnlyForAChange)
{
    outcome(blocker.refresh(false));
    const auto written = blocker.appliedAt();
    ASSERT_TRUE(written);
    for (const auto [jump, fetched] : {std::pair{6h, 1}, {1h, 2}, {-1h, 3}}) {
        world.clock.jump(jump);
        outcome(blocker.refresh(false));
        EXPECT_EQ(fetches(), fetched);
    }
    EXPECT_EQ(blocker.appliedAt(), written);

    // A reply that holds no rules leaves those that there are.
    service.troubles = {{.path = path, .status = 200}};
    outcome(blocker.refresh(true));
    EXPECT_GT(blocker.appliedAt(), written);
    EXPECT_TRUE(SafariContentRules::rulesForExtension(Blocker::trackers).contains("tracker"));
}

TEST_F(ContentBlockerTest, AFailureShowsUntilALaterTrySucceeds)
{
    outcome(blocker.setEnabled(Blocker::trackers, true));
    browser.refuses = true;
    outcome(blocker.refresh(false));
    EXPECT_EQ(SafariBlockerModel().status(), Status::failed) << "in the next run too";
    EXPECT_EQ(inBrowser(), SafariContentRules::emptyListJSON);

    browser.refuses = false;
    outcome(blocker.apply(false));
    EXPECT_EQ(blocker.status(), Status::partialTrackers);
    EXPECT_TRUE(inBrowser().contains("tracker"));
}

/// In processor time, which a busy machine doesn't stretch.
static Seconds used(clockid_t by)
{
    timespec time{};
    clock_gettime(by, &time);
    return Seconds(double(time.tv_sec) + double(time.tv_nsec) / 1e9);
}

TEST_F(ContentBlockerTest, WithoutAnyRulesItDoesNotSayThatItBlocks)
{
    service.troubles = {{.path = path, .status = 500}};
    outcome(blocker.refresh(false));
    outcome(blocker.setEnabled(Blocker::ads, true));
    EXPECT_EQ(blocker.status(), Status::failed);
    SafariBlockerModel restarted;
    outcome(restarted.apply(false));
    EXPECT_EQ(restarted.status(), Status::failed);

    service.troubles = {};
    outcome(blocker.refresh(true));
    EXPECT_EQ(blocker.status(), Status::partialAds);
    EXPECT_TRUE(inBrowser().contains("example"));
}

TEST_F(ContentBlockerTest, DamagedRulesAreFetchedAgain)
{
    outcome(blocker.refresh(false));
    ASSERT_TRUE(Files::replace(*SafariContentRules::payloadPath(), "{\"rul"));
    outcome(blocker.setEnabled(Blocker::ads, true));
    outcome(blocker.refresh(false));
    EXPECT_EQ(blocker.status(), Status::partialAds);
    EXPECT_TRUE(inBrowser().contains("example"));
}

TEST_F(ContentBlockerTest, TheLargestListLeavesTheLoopFree)
{
    outcome(blocker.refresh(false));
    outcome(blocker.setEnabled(Blocker::ads, true));
    QByteArray payload = R"({"version": 2, "rules": [)";
    for (int number = 0; number < SafariContentRules::cap; ++number)
        payload += R"({"k":1,"c":0,"d":"ads.d)" + QByteArray::number(number) + R"(.example"},)";
    payload.back() = ']';
    Files::replace(*SafariContentRules::payloadPath(), payload + '}');

    const auto loopBefore = used(CLOCK_THREAD_CPUTIME_ID), allBefore = used(CLOCK_PROCESS_CPUTIME_ID);
    const auto applying = blocker.apply(true);
    settle();
    const auto loop = used(CLOCK_THREAD_CPUTIME_ID) - loopBefore, all = used(CLOCK_PROCESS_CPUTIME_ID) - allBefore;
    ASSERT_TRUE(applying.isDone());
    EXPECT_EQ(inBrowser().count("trigger"), SafariContentRules::cap);
    std::cout << "on the loop " << loop / 1ms << " ms of " << all / 1ms << " ms\n";
    EXPECT_LT(loop, all / 20);
}
