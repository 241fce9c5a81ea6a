#include "TAVIUIKit/testing/Scene.h"

#include <gtest/gtest.h>

#include <QAccessible>
#include <QStyleHints>
#include <QTest>

TEST(Controls, KeyboardAloneReachesAndOperatesEach)
{
    Scene scene(R"(
        Column {
            property string done
            property bool on: false
            property int days: 1
            ActionButton { objectName: "action"; text: "Action"; onClicked: done += "action " }
            ActionButton { objectName: "busy"; text: "Busy"; busy: true }
            IconButton { objectName: "icon"; text: "Icon"; symbol: "gear"; onClicked: done += "icon " }
            ModelSwitch { objectName: "switch"; text: "Switch"; value: on; onEdited: value => on = value }
            Segments {
                objectName: "segments"
                value: days
                options: [{ text: "Today", value: 1 }, { text: "Week", value: 7 }, { text: "Month", value: 30 }]
                onEdited: value => days = value
            }
            GrowingField { objectName: "growing"; title: "Message"; onAccepted: done += "submitted " }
            SelectableLabel { objectName: "selectable"; text: "K4-77" }
            InputField { objectName: "password"; kind: InputField.Password; title: "Password" }
        })");
    EXPECT_EQ(scene.tabRound(),
              QStringList({"action", "icon", "switch", "segments", "growing", "selectable", "password"}));
    scene.tabTo("action");
    scene.press(Qt::Key_Return);
    scene.press(Qt::Key_Space);
    scene.tabTo("icon");
    scene.press(Qt::Key_Return);
    scene.tabTo("switch");
    scene.press(Qt::Key_Space);
    EXPECT_EQ(scene.value("on"), true);
    scene.tabTo("segments");
    scene.press(Qt::Key_Right);
    EXPECT_EQ(scene.value("days"), 7);
    scene.press(Qt::Key_Left);
    scene.press(Qt::Key_Left);
    EXPECT_EQ(scene.value("days"), 30);
    scene.tabTo("growing");
    scene.press(Qt::Key_A);
    scene.press(Qt::Key_Return, Qt::ShiftModifier);
    scene.press(Qt::Key_B);
    scene.press(Qt::Key_Return);
    EXPECT_EQ(scene.item("growing")->property("text"), "a\nb");
    scene.tabTo("password");
    scene.press(Qt::Key_Tab);
    scene.press(Qt::Key_Space);
    EXPECT_EQ(scene.item("password")->property("echoMode").toInt(), 0) << "the eye is out of reach";
    EXPECT_EQ(scene.value("done"), "action action icon submitted ");
}

TEST(Controls, ADoubleClickOrAHeldKeyPressesOnce)
{
    Scene scene(R"qml(
        Column {
            property int presses
            property bool on: false
            ActionButton { objectName: "action"; text: "Action"; onClicked: presses++ }
            IconButton { objectName: "icon"; text: "Icon"; symbol: "gear"; onClicked: presses++ }
            PressableCard { objectName: "card"; text: "Card"; onClicked: presses++; Label { text: "142 blocked" } }
            ActionRow { objectName: "row"; text: "Row"; onClicked: presses++ }
            ModelSwitch { objectName: "switch"; value: on; onEdited: value => { on = value; presses++ } }
            BarChart { objectName: "chart"; bars: [{ part: 1 }]; onEdited: index => { value = index; presses++ } }
            LinkText { objectName: "link"; source: "[Terms of the service](https://a.example)" }
            InputField { objectName: "field"; onAccepted: presses++ }
        })qml");
    int presses = 0;
    for (const auto *control : {"action", "icon", "card", "row", "switch"}) {
        scene.doubleClick(control);
        EXPECT_EQ(scene.value("presses"), ++presses) << control;
        scene.hold(Qt::Key_Return);
        EXPECT_EQ(scene.value("presses"), ++presses) << control;
        scene.hold(Qt::Key_Space);
        EXPECT_EQ(scene.value("presses"), ++presses) << control;
    }
    EXPECT_EQ(scene.value("on"), true);
    EXPECT_EQ(scene.item("switch")->property("checked"), true) << "turned away from its model";

    scene.doubleClick("chart");
    EXPECT_EQ(scene.value("presses"), ++presses);
    scene.tabTo("field");
    scene.hold(Qt::Key_Return);
    EXPECT_EQ(scene.value("presses"), ++presses);
    scene.doubleClick("link");
    EXPECT_EQ(scene.world().desktop.takeVisited(), QStringList{"https://a.example"});
    scene.tabTo("link");
    scene.hold(Qt::Key_Return);
    EXPECT_EQ(scene.world().desktop.takeVisited(), QStringList{"https://a.example"});
}

TEST(Controls, AScreenReaderPressesThem)
{
    Scene scene(R"(
        Column {
            property int presses
            property bool on: false
            ActionButton { objectName: "action"; onClicked: presses++ }
            ActionButton { objectName: "busy"; busy: true; onClicked: presses++ }
            ModelSwitch { objectName: "switch"; value: on; onEdited: value => on = value }
            TabBar { options: [{ text: "Location", symbol: "globe" }]; onEdited: presses++ }
        })");
    const auto act = [&](const char *name, const QString &action) {
        QAccessible::queryAccessibleInterface(scene.item(name))->actionInterface()->doAction(action);
    };
    act("action", QAccessibleActionInterface::pressAction());
    act("busy", QAccessibleActionInterface::pressAction());
    act("Location", QAccessibleActionInterface::pressAction());
    EXPECT_EQ(scene.value("presses"), 2);
    for (const bool isOn : {true, false}) {
        act("switch", QAccessibleActionInterface::toggleAction());
        EXPECT_EQ(scene.value("on"), isOn);
        EXPECT_EQ(scene.item("switch")->property("checked"), isOn);
    }
}

TEST(Controls, AFocusRingIsStillThereAfterTheButtonsWork)
{
    Scene scene(R"(
        Column {
            property bool busy: false
            ActionButton { objectName: "send"; busy: parent.busy }
            ActionButton { objectName: "other" }
        })");
    const auto hasRingAfterWork = [&] {
        scene.set("busy", true);
        scene.set("busy", false);
        return scene.item("send")->property("visualFocus").toBool();
    };
    scene.click("send");
    EXPECT_FALSE(hasRingAfterWork());
    scene.tabTo("other");
    scene.tabTo("send");
    EXPECT_TRUE(hasRingAfterWork());
}

TEST(Controls, ASwitchStaysWithItsModel)
{
    Scene scene(R"(
        Item {
            property bool on: false
            property int questions: 0
            ModelSwitch { objectName: "switch"; value: on; onEdited: questions++ }
        })");
    // What is drawn, and what a screen reader hears.
    const auto states = [&] {
        const auto *item = scene.item("switch");
        return std::pair(item->property("value").toBool(), item->property("checked").toBool());
    };
    scene.click("switch");
    EXPECT_EQ(scene.value("questions"), 1);
    EXPECT_EQ(states(), std::pair(false, false)) << "moved although the model refused";
    scene.set("on", true);
    EXPECT_EQ(states(), std::pair(true, true)) << "no longer follows the model";
}

TEST(Controls, AFieldKeepsWhatIsTypedAndWhere)
{
    Scene scene(R"(
        Item {
            property string model: "one"
            property string code
            // The model trims what it is told.
            InputField { objectName: "field"; focus: true; value: model; onEdited: text => model = text.trim() }
            InputField {
                objectName: "code"
                filter: text => text.replace(/\D/g, "").slice(0, 6)
                onEdited: text => code = text
            }
            TextBox {
                id: box
                objectName: "box"
                value: "full"
                onEdited: text => { value = text.slice(0, 4); Qt.callLater(showValue) }
            }
        })");
    const auto *field = scene.item("field");
    scene.press(Qt::Key_Space);
    scene.press(Qt::Key_B);
    EXPECT_EQ(field->property("text"), "one b") << "the blank was lost";
    scene.press(Qt::Key_Home);
    scene.press(Qt::Key_A);
    EXPECT_EQ(field->property("cursorPosition"), 1);
    scene.set("model", "two");
    EXPECT_EQ(field->property("text"), "two");
    EXPECT_EQ(field->property("cursorPosition"), 1) << "the cursor was thrown to the end";

    auto *box = scene.item("box");
    box->forceActiveFocus();
    for (const auto key : {Qt::Key_Home, Qt::Key_A, Qt::Key_B})
        scene.press(key);
    EXPECT_EQ(box->property("text"), "abfu") << "the second letter went to the end, and was cut";

    auto *code = scene.item("code");
    code->forceActiveFocus();
    for (const auto key : {Qt::Key_4, Qt::Key_0, Qt::Key_2, Qt::Key_Left, Qt::Key_X, Qt::Key_9})
        scene.press(key);
    EXPECT_EQ(scene.value("code"), "4092");
    EXPECT_EQ(code->property("cursorPosition"), 3);
}

/// An input method that holds a word, until a click elsewhere has Qt give it to the field.
class InputMethod : public QObject {
public:
    explicit InputMethod(QWindow &window) { window.installEventFilter(this); }
    void hold(const QString &word) { send(held_ = word, {}); }
    void commit(const QString &word) { send({}, word); }

private:
    static void send(const QString &held, const QString &committed)
    {
        QInputMethodEvent event(held, {});
        event.setCommitString(committed);
        QCoreApplication::sendEvent(QGuiApplication::focusObject(), &event);
    }
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::MouseButtonPress && !held_.isEmpty())
            commit(std::exchange(held_, {}));
        return false;
    }

    QString held_;
};

TEST(Controls, AWordThatAnInputMethodStillHoldsCountsAndStaysInItsField)
{
    Scene scene(R"(
        Column {
            property string address
            property string message
            property string sent
            InputField { objectName: "address"; kind: InputField.Address; value: address; onEdited: value => address = value }
            InputField { objectName: "password"; kind: InputField.Password }
            TextBox { objectName: "message"; value: message; onEdited: value => message = value }
            ActionButton {
                text: "Send"
                enabled: address.endsWith(".com") && message
                onClicked: { sent = address + " " + message; address = message = "" }
            }
        })");
    InputMethod method(scene.view());
    scene.click("address");
    method.commit("mai\u200e＠example。");
    method.hold("com");
    EXPECT_EQ(scene.value("address"), "mai@example.com");

    scene.click("password");
    method.commit("com");
    EXPECT_EQ(scene.item("password")->property("text"), "") << "the word has followed the click";
    method.commit("secret");
    EXPECT_EQ(scene.item("password")->property("text"), "secret");

    scene.click("message");
    method.hold("chào");
    EXPECT_TRUE(scene.item("Send")->isEnabled());
    scene.click("Send");
    EXPECT_EQ(scene.value("sent"), "mai@example.com chào");
    for (const auto *field : {"address", "message"})
        EXPECT_EQ(scene.item(field)->property("text"), "");
}

TEST(Controls, AFieldHasAMenuThatKeepsTheSelection)
{
    Scene scene(R"(Item { InputField { objectName: "field"; focus: true; value: "one two" } })");
    auto *field = scene.item("field");
    const auto choose = [&](int entry) {
        QTest::mouseClick(&scene.view(), Qt::RightButton, {}, QPoint(20, 15));
        for (int i = 0; i < entry; ++i)
            scene.press(Qt::Key_Down);
        scene.press(Qt::Key_Return);
        QTest::qWait(50);
    };
    choose(4);
    EXPECT_EQ(field->property("selectedText"), "one two");
    choose(1);
    EXPECT_EQ(field->property("text"), "");
    EXPECT_TRUE(field->hasActiveFocus());
}

TEST(Controls, ATextBoxTakesLinesAndIsEmptiedByItsModel)
{
    Scene scene(R"(
        Item {
            property string comment: "Grüß"
            TextBox { objectName: "box"; focus: true; value: comment; onEdited: value => comment = value.trim() }
        })");
    scene.type(" dich");
    scene.press(Qt::Key_Return);
    scene.type("Привет");
    EXPECT_EQ(scene.value("comment").toString(), "Grüß dich\nПривет");
    scene.set("comment", QString());
    EXPECT_EQ(scene.item("box")->property("text"), "");
}

TEST(Controls, CardsArePressedAndCodesCopied)
{
    Scene scene(R"(
        Column {
            property int presses
            PressableCard { text: "Sites"; onClicked: presses++; Label { text: "142 blocked" } }
            CopyButton { value: "K4-77" }
        })");
    scene.click("142 blocked");
    scene.press(Qt::Key_Return);
    EXPECT_EQ(scene.value("presses"), 2);
    scene.click("Copy");
    EXPECT_EQ(scene.world().desktop.copied, "K4-77");
    EXPECT_TRUE(scene.sees("Copied"));
}

TEST(Controls, ReturnOpensTheLinkThatTabHasReached)
{
    Scene scene(R"qml(
        Column {
            LinkText { objectName: "legal"; source: "[Terms](https://a.example) and [privacy](https://b.example/?c&d)" }
            ChatBubble {
                objectName: "bubble"
                pieces: [{ text: "<img src='/etc/passwd'> &amp; " }, { text: "help", url: "https://c.example" }]
            }
        })qml");
    for (int stop = 0; stop < 4; ++stop) {
        scene.press(Qt::Key_Tab);
        scene.press(Qt::Key_Return);
    }
    EXPECT_EQ(scene.world().desktop.takeVisited(),
              QStringList({"https://a.example", "https://b.example/?c&d", "https://c.example"}));
    scene.press(Qt::Key_A, Qt::ControlModifier);
    EXPECT_EQ(scene.view().activeFocusItem()->property("selectedText").toString(),
              "<img src='/etc/passwd'> &amp; help");
    scene.click(QPoint(20, 8));
    EXPECT_EQ(scene.world().desktop.takeVisited(), QStringList{"https://a.example"});
}

TEST(Controls, TheSecondTapOfAFingerPressesNothingThatTheFirstHasBroughtUp)
{
    Scene scene(R"(
        Item {
            id: page
            property bool asks: false
            property int deletions: 0
            ActionButton { text: "Delete"; onClicked: page.asks = true }
            ActionButton { text: "Yes"; visible: page.asks; onClicked: ++page.deletions }
        })");
    scene.tap("Delete");
    EXPECT_EQ(scene.value("asks"), false) << "it was meant for what this window has just covered";
    const int interval = QGuiApplication::styleHints()->mouseDoubleClickInterval();
    QTest::qWait(interval);
    // Slow fingers tap twice as well.
    scene.rest("Delete", interval);
    EXPECT_EQ(scene.value("asks"), true);
    scene.tap("Yes");
    EXPECT_EQ(scene.value("deletions"), 0);
    scene.tap("Yes");
    EXPECT_EQ(scene.value("deletions"), 1);
    scene.drag("Yes", {0, 60});
    scene.tap("Yes");
    EXPECT_EQ(scene.value("deletions"), 2) << "after a scroll";
    // As on a desktop.
    scene.item("Yes")->setProperty("hoverEnabled", true);
    scene.rest("Yes");
    EXPECT_EQ(scene.item("Yes")->property("hovered"), false);
}

TEST(Controls, AFingerThatRestsOpensTheMenuOfAField)
{
    Scene scene(R"qml(
        Item {
            InputField { objectName: "field"; value: "one two" }
            TextBox { objectName: "box"; anchors.bottom: parent.bottom; minimumLines: 1; value: "one two" }
            LinkText { objectName: "link"; y: 80; selectByMouse: true; source: "[Terms](https://a.example)" }
        })qml");
    // What comes sooner was meant for what the window covers.
    QTest::qWait(QGuiApplication::styleHints()->mouseDoubleClickInterval());
    for (const auto *name : {"field", "box"}) {
        scene.rest(name);
        scene.click("Select all");
        EXPECT_EQ(scene.view().activeFocusItem()->property("selectedText"), "one two") << name;
        scene.rest(name);
        scene.click("Cut");
        EXPECT_EQ(scene.view().activeFocusItem()->property("text"), "") << name;
        scene.tap(name);
        scene.tap(name);
        QTest::qWait(1000);
        EXPECT_FALSE(scene.sees("Paste")) << "a double tap is no rest";
    }
    scene.rest("link");
    EXPECT_TRUE(scene.sees("Select all"));
    EXPECT_TRUE(scene.world().desktop.takeVisited().isEmpty());
}

TEST(Controls, AFingerOpensTheMenuOfAFieldAfterADoubleTap)
{
    Scene scene(R"(InputField { objectName: "field"; value: "one two" })");
    QTest::qWait(QGuiApplication::styleHints()->mouseDoubleClickInterval());
    scene.tap("field");
    scene.tap("field");
    scene.rest("field");
    EXPECT_TRUE(scene.sees("Select all"));
}

TEST(Controls, ThatHoldsForEachStartOfAProgram)
{
    // Qt 6.4 can take a part of an address for the buttons that are pressed, and addresses change with each start.
    QProcess starts[5];
    for (auto &start : starts) {
        start.start(QCoreApplication::applicationFilePath(),
                    {"--gtest_filter=Controls.AFingerOpensTheMenuOfAFieldAfterADoubleTap"});
    }
    for (auto &start : starts)
        EXPECT_TRUE(start.waitForFinished() && start.exitCode() == 0) << start.readAll().toStdString();
}

TEST(Controls, OnlyTheActiveWindowSpeaks)
{
    Scene scene(R"(
        Item {
            property string status
            readonly property string said: Array.from(Window.contentItem?.children ?? []).map(item => item.text ?? "").join(" ").trim()
            Announcement { words: parent.status }
        })");
    const auto saidAfter = [&](const char *status) {
        scene.set("status", status);
        QCoreApplication::processEvents();
        return scene.value("said");
    };
    saidAfter("On");
    saidAfter("");
    EXPECT_EQ(saidAfter("Off"), "On Off");
    QQuickWindow other;
    const Hands hands(other);
    EXPECT_EQ(saidAfter("On"), "On Off");
}

TEST(Controls, AButtonWithRoomKeepsAWordOnOneLineInEveryScript)
{
    Scene scene("ActionButton { size: 44 }");
    for (const auto *word : {"Next", "التالي", "بازگشت", "বুঝেছি", "下一步"}) {
        scene.set("text", word);
        EXPECT_EQ(scene.value("implicitHeight").toInt(), 44) << word;
    }
}
