// Every tab and sheet of the settings, without a mouse.

#include "Platform/texts/Texts.h"
#include "TAVIONE/diagnosis/ConnectionDiagnostics.h"
#include "TAVIONE/settings/GeneralSettingsModel.h"
#include "TAVIONE/settings/MacSettingsModel.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIONE/tests/ConnectionTest.h"
#include "TAVIUIKit/testing/Hands.h"

#include <QTest>

namespace {

/// What a click would do something on.
QList<QQuickItem *> controlsIn(QQuickItem *item)
{
    // Segments are one stop, and the arrow keys do the rest.
    const bool isOtherSegment = item->property("marked") == false;
    // An item without a "marked" property yields an invalid QVariant, which does not equal false,
    // so just the items that say false are dropped. Returning here skips the children too. That is
    // needed for opacity, as a child of a transparent parent still reports its own opacity of 1.
    if (isOtherSegment || !item->isVisible() || !item->isEnabled() || item->opacity() == 0)
        return {};
    QList<QQuickItem *> controls;
    // A button that has no "pressable" property counts as pressable; only an explicit false rules
    // it out.
    const bool isButton = item->inherits("QQuickAbstractButton") && item->property("pressable") != false;
    if (isButton || item->inherits("QQuickTextField") || item->inherits("QQuickTextArea"))
        controls << item;
    // A control is searched as well, so one nested inside another is listed after its parent.
    for (auto *child : item->childItems())
        controls << controlsIn(child);
    return controls;
}

class SettingsKeyboardTest : public ConnectionTest {
protected:
    SettingsKeyboardTest() { vpn(); }

    /// Tab must come round, past every control of the page, and show each that it reaches.
    void expectTabToReachAllIn(QQuickItem *page)
    {
        pass(1s);
        // Grabbing renders a frame, so pending layout is done before the controls are listed.
        window.grabWindow();
        // Holds every candidate at first, and the check at the end sorts out those that were
        // reached. QPointer turns null when an item is destroyed, which can happen while the focus
        // moves through a page.
        QList<QPointer<QQuickItem>> missed;
        std::ranges::copy(controlsIn(page), std::back_inserter(missed));
        QList<QPointer<QQuickItem>> reached;
        // Ends when the focus lands on an item already seen. With stops a, b and c, the fourth
        // press returns to a and the loop stops with three items in reached. If it never comes
        // round, the break ends it at 151 items.
        for (hands.press(Qt::Key_Tab); !reached.contains(window.activeFocusItem()); hands.press(Qt::Key_Tab)) {
            auto *item = window.activeFocusItem();
            reached << item;
            // Compared in scene coordinates, where the window starts at 0,0. Partly visible is
            // enough.
            const auto place = item->mapRectToScene(item->boundingRect());
            EXPECT_TRUE(place.intersects(QRectF({}, window.size()))) << qPrintable(hands.focus()) << " is out of sight";
            // A list may come round only after many rows.
            if (reached.size() > 150)
                break;
        }
        // Controls that were destroyed or hidden on the way are excused, because Tab could no
        // longer reach them.
        for (const auto &control : missed) {
            EXPECT_TRUE(!control || !control->isVisible() || reached.contains(control))
                << "Tab misses \"" << qPrintable(control->property("text").toString()) << '"';
        }
    }
    void choose(const QString &text)
    {
        hands.tabTo(text);
        hands.press(Qt::Key_Return);
    }

    // Members are initialised in the order they are declared, so the window is shown before hands
    // is made from it, and both exist before the constructor's body calls vpn(). Keep the two in
    // this order.
    DesktopWindow &window = MacWindowManager::shared().show(MacWindowManager::Settings);
    Hands hands{window};
};

} // namespace

TEST_F(SettingsKeyboardTest, TheArrowsLeadToEachTabAndTabThroughIt)
{
    // Each round leaves the window on the next tab: the focus returns to the tab bar and Right
    // moves on by one. The order of tabs() must therefore match the order on the screen, starting
    // with the tab the window opens on.
    for (const auto &tab : MacSettingsModel::tabs()) {
        SCOPED_TRACE(qPrintable(tab.value));
        ASSERT_EQ(hands.item("tabs")->property("value"), tab.value);
        // Without a loaded page there would be no controls to miss, and the walk would prove
        // nothing.
        ASSERT_TRUE(hands.item("page")->property("item").value<QObject *>());
        expectTabToReachAllIn(hands.item("page"));
        hands.tabTo("tabs");
        hands.press(Qt::Key_Right);
    }
}

TEST_F(SettingsKeyboardTest, TheChatTakesTheKeyboardAfterAClickOnly)
{
    MacWindowManager::shared().openSettings("account");
    hands.tabTo("tabs");
    while (hands.item("tabs")->property("value") != "chat")
        hands.press(Qt::Key_Right);
    // Waits in real time, so that a chat grabbing the focus late would still be caught.
    QTest::qWait(600);
    EXPECT_EQ(hands.focus(), "tabs");
    // The chat tab is already chosen, so the test leaves it first and then comes back by a click.
    hands.click(localized("account_tab"));
    hands.click(localized("ai_chat_title_bar"));
    EXPECT_TRUE(waitUntil([&] { return hands.focus() == "message"; }));
}

TEST_F(SettingsKeyboardTest, EachSheetOpensIsWalkedThroughAndGivesTheKeyboardBack)
{
    for (const auto &sheet : GeneralSettingsModel::sheets() + GeneralSettingsModel::tools()) {
        SCOPED_TRACE(qPrintable(sheet.value));
        choose(sheet.text);
        ASSERT_TRUE(hands.item("sheet")->property("item").value<QObject *>());
        // The focus must have left the page, or the walk would begin among the controls beneath
        // the sheet.
        ASSERT_TRUE(waitUntil([&] { return !hands.item("page")->isAncestorOf(window.activeFocusItem()); }));
        expectTabToReachAllIn(hands.item("sheet"));
        hands.press(Qt::Key_Escape);
        ASSERT_TRUE(waitUntil([&] { return !hands.sees("sheet"); }));
        // After Escape the focus must be back on the control that opened the sheet, recognised by
        // its text.
        EXPECT_EQ(window.activeFocusItem()->property("text"), sheet.text);
    }
}

TEST_F(SettingsKeyboardTest, SwitchesDiagnosisAndLinksAnswerToKeys)
{
    hands.tabTo(localized("auto_reconnect"));
    hands.press(Qt::Key_Space);
    EXPECT_FALSE(vpn().autoReconnectEnabled);

    choose(localized("diag_title"));
    choose(localized("diag_reason_slow"));
    // Two characters short of 500: of the typed "yes" only "ye" fits, so the text ends in "xye".
    ConnectionDiagnostics::shared().setUserComment(QString(498, 'x'));
    hands.tabTo("comment");
    hands.type("yes");
    EXPECT_EQ(hands.item("comment")->property("text").toString().right(3), "xye");
    choose("run");
    ASSERT_TRUE(passUntil([&] { return hands.sees(localized("diag_sent")); }));
    choose(localized("copy"));
    EXPECT_EQ(world.desktop.copied, "K7Q-42M");
    hands.press(Qt::Key_Escape);

    MacWindowManager::shared().openSettings("about");
    choose(localized("support"));
    EXPECT_EQ(world.desktop.opened, QStringList{"https://www.tavione.invalid/information?tab=contact"});
}
