/*
 * Checks traffic figures from the request down to the text on the page. The fixture tests sign in
 * to a DevService object, load a StatisticsViewModel from it and compare cards, chart and error
 * message while paths fail or answer late. Requests are counted by path and time is advanced by
 * hand, so a test first waits for its request to arrive and only then moves the clock. Figures
 * also pass through a stored snapshot, which links one model to the next. The plain tests at the
 * end feed fixed values to the formatters, the chart and the speed test history.
 */
#include "DevService/DevService.h"
#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/testing/RecordedLog.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVIONE/shell/Interface.h"
#include "TAVIONE/signin/AccountData.h"
#include "TAVIONE/statistics/SpeedTestHistoryModel.h"
#include "TAVIONE/statistics/StatisticsFormat.h"
#include "TAVIONE/statistics/StatisticsViewModel.h"
#include "TAVIUIKit/testing/Hands.h"

#include "Platform/testing/TestWorld.h"

namespace {

constexpr auto usagePath = "/vpn/usage-stats";
constexpr auto dailyPath = "/api/vpn/analytics/me/daily";
constexpr qint64 gigabyte = 1 << 30;

// Members are built before the constructor's body runs, so the service already exists when the
// first sign-in asks it for a token. They are destroyed in reverse, which lets the log outlive the
// world and the service.
class Statistics : public testing::Test {
protected:
    Statistics() { signIn("first"); }

    static void signIn(const QString &device)
    {
        APIClient::shared().saveAuthToken(await(api::authWithDevice(device, "PC", "macos")).token);
    }
    // Also ends correctly when a load is already running: the call joins it, and the wait covers
    // the shared request.
    static void load(StatisticsViewModel &model)
    {
        model.load();
        waitUntil([&] { return !model.isRefreshing(); });
    }
    // The link carries another account's token on the same service, so the source has figures of
    // its own to add up.
    void import(const QString &name)
    {
        const auto token = service.accounts.ofDevice(name).configToken;
        SubscriptionStore::shared().addSubscription(service.origin() + "/subscription/" + token, name, false, false);
    }
    static QStringList namesIn(const StatisticsViewModel &model)
    {
        QStringList names;
        for (const auto &card : model.cards())
            names << card.name;
        return names;
    }

    const RecordedLog log;
    TestWorld world;
    DevService service;
};

// The sources are set up before the first load; the loop then reopens the page with one path
// failing at a time.
TEST_F(Statistics, AddsImportedSourcesUpAndKeepsWhatARefreshCannotGet)
{
    import("Friend");
    // Leads to a foreign host and yields neither a card nor an entry in the owner cache, which is
    // why three names and a cache size of 1 are expected below.
    SubscriptionStore::shared().addSubscription("https://other.example/list", "No token", false, false);
    StatisticsViewModel model;
    model.load();
    EXPECT_TRUE(model.isLoading());
    load(model);
    EXPECT_EQ(service.asked(usagePath), 1) << "the second request joins the first";
    const QStringList names{"TAVI VPN", "Friend", localized("statistics_total")};
    ASSERT_EQ(namesIn(model), names);
    EXPECT_EQ(model.cards()[2].totalVolumeBytes.toLongLong(), 2 * model.cards()[0].totalVolumeBytes.toLongLong());
    EXPECT_EQ(SubscriptionStore::shared().configOwnerCache.size(), 1);

    for (const auto *path : {"/subscription", dailyPath, usagePath}) {
        service.troubles = {{.path = path, .status = 500}};
        StatisticsViewModel reopened;
        // Checked before any load: the names can only come from what the earlier model left
        // behind.
        EXPECT_EQ(namesIn(reopened), names);
        load(reopened);
        EXPECT_EQ(namesIn(reopened), names) << path;
        EXPECT_EQ(reopened.chart().bars.size(), 30) << path;
        EXPECT_EQ(reopened.errorMessage(), "") << path;
    }
}

// The delay of 16 s is one more than the limit: after 15 s the failure shows while the request
// still runs, and the last second brings the answer, which clears the message.
TEST_F(Statistics, SaysAfterFifteenSecondsThatItFailedAndStillTakesTheAnswer)
{
    service.troubles = {{.path = dailyPath, .delay = 16}};
    StatisticsViewModel model;
    model.load();
    // The clock may move only once the request has arrived, or the 16 s would not be counted from
    // the same moment as the 15 s.
    ASSERT_TRUE(waitUntil([&] { return service.asked(dailyPath) == 1; }));
    world.advance(15s);
    EXPECT_FALSE(model.isLoading());
    EXPECT_EQ(model.errorMessage(), localized("failed_to_load"));
    world.advance(1s);
    ASSERT_TRUE(waitUntil([&] { return !model.isRefreshing(); }));
    EXPECT_EQ(model.errorMessage(), "");
    EXPECT_TRUE(model.hasChart());
}

TEST_F(Statistics, ALoadThatIsCancelledOrOvertakenByASignInLeavesNothing)
{
    service.troubles = {{.path = dailyPath, .delay = 5}};
    StatisticsViewModel model;
    // Hiding comes first, so that showing the model in the second pass is a change again and
    // starts a new load.
    const std::function<void()> interruptions[] = {[&] { model.setShown(false); }, [] { signIn("second"); }};
    for (const auto &interrupt : interruptions) {
        // The count runs on over both passes, so each pass compares with its own starting value.
        const int before = service.asked(dailyPath);
        model.setShown(true);
        ASSERT_TRUE(waitUntil([&] { return service.asked(dailyPath) > before; }));
        interrupt();
        // Brings the delayed answer due, to prove that it is dropped and not merely still
        // outstanding.
        world.advance(5s);
        ASSERT_TRUE(waitUntil([&] { return !model.isRefreshing(); }));
        EXPECT_TRUE(model.cards().isEmpty());
        EXPECT_EQ(model.errorMessage(), "");
        EXPECT_FALSE(Defaults::standard().has("statistics_snapshot_v1"));
    }
}

TEST_F(Statistics, FiguresBelongToOneAccount)
{
    StatisticsViewModel model;
    load(model);
    signIn("second");
    // A fresh model finds the first account's snapshot but must not show it to the second.
    EXPECT_TRUE(StatisticsViewModel().cards().isEmpty());
    forgetAccountData();
    settle();
    EXPECT_TRUE(model.cards().isEmpty());
    EXPECT_FALSE(model.hasChart());
    EXPECT_FALSE(Defaults::standard().has("statistics_snapshot_v1"));
}

TEST_F(Statistics, PageLoadsAgainByKeyOnReturnAndOnTheNextDay)
{
    // With no earlier figures to fall back on, this failure does reach the page, unlike a failed
    // refresh over a kept snapshot.
    service.troubles = {{.path = usagePath, .status = 500}};
    QQuickView window(&Interface::shared(), nullptr);
    window.resize(620, 640);
    showPage(window, "StatisticsView", {});
    Hands hands(window);
    ASSERT_TRUE(hands.waitFor(localized("failed_to_load")));
    service.troubles.clear();

    const std::function<void()> causes[] = {[&] { hands.press(Qt::Key_F5); },
                                            [&] { hands.click(localized("statistics_reload")); },
                                            [&] {
                                                world.desktop.isActive = false;
                                                world.desktop.isActive = true;
                                            },
                                            [&] {
                                                world.clock.sleep(24h);
                                                world.advance(1min);
                                            }};
    const auto *model = window.rootObject()->findChild<StatisticsViewModel *>();
    for (const auto &cause : causes) {
        const int before = service.asked(usagePath);
        cause();
        // Waits for the end of the load too; otherwise the next cause could join it and send no
        // request.
        ASSERT_TRUE(waitUntil([&] { return service.asked(usagePath) > before && !model->isRefreshing(); }));
    }

    hands.tabTo("trafficChart");
    // With nothing selected, Left enters at the newest of 30 bars, index 29; -1 stands for no
    // selection.
    hands.press(Qt::Key_Left);
    EXPECT_EQ(hands.item("trafficChart")->property("value"), 29);
    hands.click(localized("statistics_30d_title"));
    EXPECT_EQ(hands.item("trafficChart")->property("value"), -1);
}

TEST(StatisticsTexts, FiguresKeepTheirForms)
{
    TestWorld world;
    // Seconds are cut off, not rounded: 3599 stays at 59 minutes. 90061 is 86400 + 3600 + 60 + 1,
    // and days appear only once there is one.
    for (const auto &[seconds, text] : {std::pair{3599, "0h 59m"}, {86399, "23h 59m"}, {90061, "1d 1h 1m"}})
        EXPECT_EQ(statisticsTimeText(seconds), text);
    // Text that is not a plain number, even with a leading space, gives "0 B", while a real zero
    // gives "0.00 KB". The unit is chosen before rounding: 1048575 is just under a megabyte, so it
    // stays in KB and rounds up to 1024.00.
    for (const auto &[bytes, text] : {std::pair{"", "0 B"},
                                      {"12x", "0 B"},
                                      {" 12", "0 B"},
                                      {"0", "0.00 KB"},
                                      {"+1048575", "1024.00 KB"},
                                      {"1048576", "1.00 MB"},
                                      {"1073741824", "1.00 GB"}})
        EXPECT_EQ(statisticsVolumeText(bytes), text);
    EXPECT_EQ(trafficByteText(0), "0 B");

    Texts::shared().language = "ru";
    EXPECT_EQ(statisticsTimeText(90061), "1 д 1 ч 1 мин");
    EXPECT_EQ(statisticsVolumeText("1048576"), "1.00 МБ");
    Texts::shared().language = "de";
    EXPECT_EQ(trafficDayLabel("2026-10-05"), "5 Okt");
    EXPECT_EQ(trafficDayLabel("soon"), "soon");

    // Twice the largest 64-bit value would overflow, so the total stays at that maximum; an
    // unreadable volume counts as 0.
    const ProfileStats huge{.totalVolumeBytes = "9223372036854775807", .todayVolumeBytes = "abc"};
    const auto total = ProfileStats::totalOf({huge, huge});
    EXPECT_EQ(total.totalVolumeBytes, huge.totalVolumeBytes);
    EXPECT_EQ(total.todayVolumeBytes, "0");
}

TEST(StatisticsTexts, ChartShowsTheLastThirtyDays)
{
    TestWorld world;
    QList<VPNDailyUsage> days;
    for (int day = 1; day <= 31; ++day)
        days << VPNDailyUsage{.date = QDate(2026, 3, day).toString(Qt::ISODate)};
    // March 1 is the 31st day back and falls outside the chart, so even 900 GB there leaves it
    // empty.
    days[0].totalBytes = 900 * gigabyte;
    EXPECT_EQ(TrafficChart::of(days).summary,
              localized("statistics_30d_title") + ": " + localized("statistics_30d_empty"));

    // March 5 and 31 tie at 1.8 GB, and the earlier one is named busiest. The scale ends at 2 GB,
    // so the last bar fills 1.8 / 2 = 0.9. Bar 0 is March 2, hence March 3 at index 1.
    days[4].totalBytes = days[30].totalBytes = 1.8 * gigabyte;
    const auto chart = TrafficChart::of(days);
    EXPECT_EQ(chart.marks, (QStringList{"1 GB", "2 GB"}));
    EXPECT_NEAR(chart.bars.last().value<ChartBar>().part, 0.9, 0.001);
    EXPECT_EQ(chart.bars[1].value<ChartBar>().label, "Mar 3");
    EXPECT_EQ(chart.lastFigure, "1.8");
    EXPECT_TRUE(chart.summary.endsWith("busiest day: Mar 5, 1.80 GB")) << qPrintable(chart.summary);

    // The average divides by 30 even for a single day: 3072 MB / 30 = 102.40 MB.
    const auto young = TrafficChart::of({{.totalBytes = 3 * gigabyte}});
    EXPECT_EQ(young.marks.last(), "4 GB");
    EXPECT_EQ(young.average, "102.40 MB");
    EXPECT_EQ(TrafficChart::of({}).sum, "0 B");
}

TEST(SpeedTests, AreListedNewestFirstWithTheirVerdicts)
{
    TestWorld world;
    const auto now = Clock::shared().date();
    // The item dated a day later moves to the front, while the two with equal times keep their
    // stored order. A latency of 0 prints as nothing, and an empty connection reads as "Without
    // VPN".
    Defaults::standard().set("speedTestHistory",
                             encode(QList<SpeedTestHistoryItem>{{"a", now, 15, 1, 0, "TrustTunnel", "AMS", ""},
                                                                {"b", now, 3, 1, 20, "", "", ""},
                                                                {"c", now.addDays(1), 0, 0, 1, "direct", "", "Oslo"}}));
    QStringList rows;
    const SpeedTestHistoryModel model;
    for (const auto &item : model.history())
        rows << formatted(u"%s|%s|%s %d|%s", item.connection(), item.location(), item.quality(), item.grade(),
                          item.latency());
    EXPECT_EQ(rows,
              (QStringList{"direct|CF: Oslo|Poor 0|1 ms", "TaviLink|CF: AMS|Fair 2|", "Without VPN||Poor 1|20 ms"}));

    // An entry that has only an id is not listed, and reading it leaves an empty history.
    Defaults::standard().set("speedTestHistory", QByteArray(R"([{"id": "a"}])"));
    EXPECT_TRUE(SpeedTestHistoryModel().history().isEmpty());
}

} // namespace
