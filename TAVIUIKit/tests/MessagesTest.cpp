#include "TAVIUIKit/messages/MacFeedbackCenter.h"
#include "TAVIUIKit/testing/Scene.h"

#include <gtest/gtest.h>

#include <QTest>

namespace {

SystemMessage message(const QString &title)
{
    return {.title = title, .primaryLabel = "OK", .keyboardShortcuts = true};
}

QString shown()
{
    const auto *current = MacFeedbackCenter::shared().current();
    return current ? current->title : QString();
}

} // namespace

TEST(Messages, AreShownInOrderAndOnceForEachKey)
{
    const TestWorld world;
    auto &center = MacFeedbackCenter::shared();
    QStringList closed;
    for (const QString title : {"a", "b", "a", "c"})
        center.show(message(title), title, [&closed, title] { closed << title; });
    EXPECT_EQ(shown(), "a");

    center.withdraw("b");
    center.dismissCurrent();
    EXPECT_EQ(shown(), "c");
    center.show(message("a again"), "a");
    center.withdraw("c");
    EXPECT_EQ(shown(), "a again");
    center.dismissCurrent();
    center.dismissCurrent();
    EXPECT_EQ(shown(), "");
    EXPECT_EQ(closed, QStringList("a"));
}

TEST(Messages, ADoubleClickLeavesTheNextMessageUnanswered)
{
    Scene scene("Item { MacFeedbackModifier {} }");
    for (const QString title : {"first", "second"})
        MacFeedbackCenter::shared().show(message(title));
    scene.doubleClick("OK");
    EXPECT_EQ(shown(), "second");
    scene.click("OK");
    EXPECT_EQ(shown(), "");
}

TEST(Messages, AButtonClosesItsOwnMessageOnly)
{
    Scene scene("Item { ActionButton { objectName: \"below\"; focus: true } MacFeedbackModifier {} }");
    auto &center = MacFeedbackCenter::shared();
    auto first = message("first");
    // The action takes its own message back and so brings up the next one.
    first.primaryAction = [&center] { center.withdraw("first"); };
    center.show(first, "first");
    auto second = message("second");
    second.secondaryLabel = "Later";
    bool later = false;
    second.secondaryAction = [&later] { later = true; };
    center.show(second);
    auto third = message("third");
    third.keyboardShortcuts = false;
    third.showsClose = true;
    center.show(third);
    settle();

    scene.press(Qt::Key_Return);
    EXPECT_EQ(shown(), "second");
    scene.press(Qt::Key_Escape);
    EXPECT_TRUE(later);
    EXPECT_EQ(shown(), "third");
    scene.press(Qt::Key_Return);
    scene.press(Qt::Key_Escape);
    EXPECT_EQ(shown(), "third") << "without shortcuts only the buttons close it";
    scene.press(Qt::Key_Tab);
    scene.press(Qt::Key_Return);
    EXPECT_EQ(shown(), "");
    EXPECT_EQ(scene.focus(), "below");

    third.keyboardShortcuts = true;
    center.show(third);
    settle();
    scene.press(Qt::Key_Escape);
    EXPECT_EQ(shown(), "") << "Escape presses the button that closes it";
}
