/*
 * Follows lifecycle screens from the service's JSON to the sheet, the reports and the recorded
 * events. The fixture prepares the answers and starts the sheet host; a test then lets the
 * coordinator evaluate, which asks for the next screen and leaves it pending or shown. Since the
 * answers are read per request, a test must set the following screen before it closes the current
 * one. Faulty sections are checked without any window, by turning JSON straight into rows.
 */
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVIONE/messages/LifecycleCoordinator.h"
#include "TAVIONE/messages/LifecycleScreenModel.h"
#include "TAVIONE/messages/MacBottomSheetHost.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIONE/tests/NoticesFixture.h"
#include "TAVIUIKit/testing/Hands.h"

namespace {

class LifecycleTest : public NoticesFixture {
protected:
    LifecycleTest()
    {
        answers["/lifecycle-screens"].body = R"({"version": 1, "screens": {
            "hello": {"sections": [{"id": "1", "type": "title", "text": "{days} days, {name}{gone}"},
                {"id": "2", "type": "button_primary", "buttonText": "Read", "buttonAction": "deeplink:https://a.example/"}]},
            "second": {"sections": [{"id": "1", "type": "title", "text": "Second"}]}}})";
        serveNext("hello");
        MacBottomSheetHost::shared().start();
    }
    void serveNext(const QString &id)
    {
        // A large number must be written out as 1500000, not in exponent form, and a null value
        // must leave nothing in the text.
        const QJsonObject params{{"days", 1500000}, {"name", "Kim"}, {"gone", QJsonValue()}};
        // Key and id are the same, so serving an id again also repeats its acknowledgement key.
        answers["/lifecycle-next"].body = encode(QJsonObject{{"screenId", id}, {"params", params}, {"ackKey", id}});
    }
    static LifecycleRow rowOf(const QByteArray &section, const QMap<QString, QString> &params = {})
    {
        // The id is put in front, so callers pass only the remaining JSON members, without braces.
        return LifecycleRow::of(decode<LifecycleSection>(R"({"id": "1", )" + section + "}"), params);
    }

    LifecycleCoordinator &coordinator = LifecycleCoordinator::shared();
};

} // namespace

TEST_F(LifecycleTest, ScreensFollowEachOtherButNoneComesTwice)
{
    Hands hands(MacWindowManager::shared().show(MacWindowManager::ServerPicker));
    await(coordinator.evaluateOnOpen());
    ASSERT_TRUE(hands.waitFor("1500000 days, Kim"));
    ASSERT_TRUE(waitUntil([&] { return !sent("/lifecycle/screen-shown").isEmpty(); }));
    EXPECT_EQ(sent("/lifecycle/screen-shown")[0]["ackKey"], "hello");

    // Set before the click, because closing the first screen already asks for the next one.
    serveNext("second");
    QStringList followed;
    const auto links = observe<LinkArrived>([&](const LinkArrived &it) { followed << it.link; });
    hands.click("Read");
    EXPECT_EQ(followed, QStringList{"https://a.example/"});
    ASSERT_TRUE(hands.waitFor("Second"));
    serveNext("hello");
    hands.press(Qt::Key_Escape);
    // Three requests are expected: one on opening and one after each of the two screens closes.
    ASSERT_TRUE(waitUntil([&] { return !hands.sees("Second") && sent("/lifecycle-next").size() == 3; }));
    // The third answer may still be under way when its request is counted. Waiting for one more
    // exchange gives a wrongly repeated "hello" time to show up as pending.
    await(APIClient::shared().send({.url = "/after"}));
    EXPECT_FALSE(coordinator.pending.get());
    // Read gives the first pair of events and Escape the second, as it counts as the close action.
    EXPECT_EQ(events("lifecycle"),
              QStringList({"lifecycle_cta deeplink", "lifecycle_screen_dismissed deeplink", "lifecycle_cta close",
                           "lifecycle_screen_dismissed cta"}));
}

TEST_F(LifecycleTest, NoScreenAgainstThePolicyOrForSomebodyWhoHasLeft)
{
    // A fraction serves as a switch here: 0.4 means off and 0.5 means on.
    ClientPolicy::absorb({{"showLifecycleScreens", 0.4}});
    await(coordinator.evaluateOnOpen());
    EXPECT_FALSE(coordinator.pending.get());
    EXPECT_TRUE(logged("notice suppressed by policy: lifecycle"));

    ClientPolicy::absorb({{"showLifecycleScreens", 0.5}});
    await(coordinator.evaluateOnOpen());
    settle();
    EXPECT_TRUE(MacBottomSheetHost::shared().presents());
    post(UserDidLogout{});
    settle();
    EXPECT_FALSE(MacBottomSheetHost::shared().presents());

    answers["/lifecycle-screens"].delay = 1s;
    const auto late = start(coordinator.evaluateOnOpen());
    // The token may change only once the request is out, so that the delayed answer belongs to the
    // former account and has to be dropped.
    ASSERT_TRUE(waitUntil([&] { return sent("/lifecycle-screens").size() == 2; }));
    APIClient::shared().saveAuthToken("somebody-else's-token");
    world.advance(1s);
    await<void>(late);
    EXPECT_FALSE(coordinator.pending.get());
}

TEST_F(LifecycleTest, EveryFaultOfASectionFallsBack)
{
    // A known name is filled in, while {y} and the whole of {{x}} vanish, leaving three spaces in
    // a row. A brace that is never closed stays as text.
    EXPECT_EQ(rowOf(R"("text": "a {x} {y} {{x}} {open")", {{"x", "1"}}).text, "a 1   {open");
    EXPECT_EQ(rowOf(R"("type": "Title")").fontSize, 15);
    // Nine thousand million does not fit into 32 bits, so it must be capped at 40 rather than wrap
    // round.
    EXPECT_EQ(rowOf(R"("type": "title", "style": {"fontSize": 9000000000})").fontSize, 40);
    EXPECT_EQ(rowOf(R"("style": {"offsetLines": 5})").offset, 66);
    EXPECT_EQ(rowOf(R"("style": {"flip": {"text": " {unknown} "}})").flipText, "");

    // Hex pairs are read as 10, 20, 30 = 16, 32, 48. "#123" and "red" would be valid to QColor
    // itself, yet here they fall back to white like the broken "#12345g".
    for (const auto &[name, color] : {std::pair<QByteArray, QColor>("DANGER", {255, 69, 58}),
                                      {"#102030", {16, 32, 48}},
                                      {"#123", Qt::white},
                                      {"#12345g", Qt::white},
                                      {"red", Qt::white}})
        EXPECT_EQ(rowOf(R"("type": "title", "style": {"color": ")" + name + "\"}").color, color) << name.data();

    // The same "boxed" member has two effects: it can take away the box a callout has by default,
    // and it gives a title a plate.
    EXPECT_TRUE(rowOf(R"("type": "callout")").hasBox);
    EXPECT_FALSE(rowOf(R"("type": "callout", "style": {"boxed": false})").hasBox);
    EXPECT_FALSE(rowOf(R"("type": "title")").hasPlate);
    EXPECT_TRUE(rowOf(R"("type": "title", "style": {"boxed": true})").hasPlate);
}
