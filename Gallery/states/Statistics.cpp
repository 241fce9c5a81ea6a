/*
 * Draws the statistics and the speed test history with many figures, few, none, and while loading
 * or failed. A Person is signed in to a service that then stops giving figures, so the view
 * depends on what the test saved in StatisticsDiskCache before creating the page. With nothing
 * saved, the kind of trouble decides between loading and failure.
 */
#include "DevService/DevService.h"
#include "Gallery/Look.h"
#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIClient.h"
#include "TAVIONE/statistics/SpeedTestHistoryModel.h"
#include "TAVIONE/statistics/StatisticsViewModel.h"

namespace {

/// A person whose figures are those stored last, since the service tells no new ones.
struct Person {
    explicit Person(const Trouble &trouble = {.status = 503})
    {
        // Signing in needs a service that answers, so the trouble is set only after the token has
        // been saved.
        APIClient::shared().saveAuthToken(await(api::authWithDevice("pc", "PC", "macos")).token);
        service.troubles = {trouble};
    }

    // The world is declared first, so it exists before the service and is destroyed after it.
    TestWorld world;
    DevService service;
};

QList<VPNDailyUsage> days(int count, qint64 unit)
{
    QList<VPNDailyUsage> days;
    // Gives an uneven but repeatable chart: the factors start 0, 7, 3, 10, 6 and repeat after 11
    // days. With a unit of 700 << 20 the highest day comes to 7,340,032,000 bytes, which needs the
    // 64 bits of qint64. A unit of 0 gives days without traffic.
    for (int day = 0; day < count; ++day)
        days << VPNDailyUsage{.date = QDate(2026, 3, 1).addDays(day).toString(Qt::ISODate),
                              .totalBytes = (day * 7 % 11) * unit};
    return days;
}

const ProfileStats own{"protected", "TAVI VPN", {}, "blue", 1'234'567, 9'000, "187904819200", "734003200"};
const ProfileStats imported{"1", "Office", "robin@example.org", "blue", 86'000, 0, "5368709", "0"};

} // namespace

TEST(Statistics, Much)
{
    const Person person;
    StatisticsDiskCache::save({{own, imported}, days(30, 700 << 20)});
    look(Page("StatisticsView", {}, {620, 1020}));
}

TEST(Statistics, ChosenDayFromRightToLeft)
{
    const Person person;
    speak("ar");
    StatisticsDiskCache::save({{own}, days(30, 700 << 20)});
    Page page("StatisticsView", {}, {620, 560});
    Hands hands(page);
    hands.tabTo("trafficChart");
    for (int day = 0; day < 4; ++day)
        hands.press(Qt::Key_Left);
    look(page);
}

TEST(Statistics, Little)
{
    const Person person;
    StatisticsDiskCache::save({{{"protected", "TAVI VPN"}}, days(30, 0)});
    look(Page("StatisticsView", {}, {620, 560}));
}

TEST(Statistics, Loading)
{
    // A request without an answer keeps the page loading; the usual 503 would turn it into the
    // failure drawn in the next test.
    const Person person({.silent = true});
    look(Page("StatisticsView", {}, {620, 456}));
}

TEST(Statistics, Failed)
{
    const Person person;
    Page page("StatisticsView", {}, {620, 456});
    Hands(page).waitFor(localized("failed_to_load"));
    look(page);
}

TEST(Statistics, SpeedTests)
{
    const TestWorld world;
    look(Page("SpeedTestHistoryView", {}, {560, 420}), "none");
    const auto now = Clock::shared().date();
    // Written after the first picture, which shows the empty history; the second page is a new one
    // and reads these. The entries lie 0, 1 and 9 days back, and the later ones have zeros and
    // empty texts to show gaps.
    Defaults::standard().set(
        "speedTestHistory",
        encode(QList<SpeedTestHistoryItem>{{"a", now, 184.27, 42.5, 23, "trusttunnel", "AMS", "Amsterdam"},
                                           {"b", now.addDays(-1), 7.4, 1.2, 0, "", "FRA", ""},
                                           {"c", now.addDays(-9), 0, 0, 1480, "trusttunnel", "", ""}}));
    look(Page("SpeedTestHistoryView", {}, {560, 420}));
}
