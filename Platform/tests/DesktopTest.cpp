#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/DesktopWindow.h"
#include "Platform/desktop/LoginItem.h"
#include "Platform/desktop/PanelWindow.h"
#include "Platform/desktop/Quitting.h"
#include "Platform/desktop/SingleInstance.h"
#include "Platform/desktop/SystemDesktop.h"
#include "Platform/desktop/Tray.h"
#include "Platform/files/Files.h"
#include "Platform/tasks/Timing.h"
#include "Platform/testing/OtherProcess.h"
#include "Platform/testing/TestWorld.h"

#include <gtest/gtest.h>

#include <QCursor>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCall>
#include <QDBusVariant>
#include <QGuiApplication>
#include <QLocalServer>
#include <QQmlEngine>
#include <QQuickItem>
#include <QScreen>

#include <csignal>
#include <unistd.h>

TEST(SingleInstance, SecondStartHandsOverAndTheNextFirstOneTakesThePlace)
{
    const QString name = QString("desktop-test-%1").arg(QCoreApplication::applicationPid());
    auto first = std::make_unique<SingleInstance>(name);
    ASSERT_TRUE(first->isFirst());
    int reopened = 0;
    QStringList arrived;
    QObject::connect(first.get(), &SingleInstance::reopened, [&] { ++reopened; });
    QObject::connect(first.get(), &SingleInstance::linksArrived, [&](const QStringList &links) { arrived += links; });

    EXPECT_TRUE(SingleInstance::isRunning(name));
    const SingleInstance second(name);
    ASSERT_FALSE(second.isFirst());
    EXPECT_TRUE(second.handOver({}));
    EXPECT_TRUE(second.handOver({"tavione://open/server?a=1", "https://example.org/%0A"}));
    waitUntil([&] { return reopened == 1 && arrived.size() == 2; });
    EXPECT_EQ(arrived, QStringList({"tavione://open/server?a=1", "https://example.org/%0A"}));

    first.reset();
    EXPECT_TRUE(SingleInstance(name).isFirst());
}

TEST(SingleInstance, KnowsWhenTheFirstOneShowsItsWindowsOnAnotherScreen)
{
    const QString name = QString("desktop-test-%1").arg(QCoreApplication::applicationPid());
    QProcess first;
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("DISPLAY", ":0.0");
    environment.remove("WAYLAND_DISPLAY");
    first.setProcessEnvironment(environment);
    first.start("sleep", {"600"});
    ASSERT_TRUE(first.waitForStarted());
    const auto lock = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + '/' + name + ".lock";
    Files::replace(lock, QString("%1\nsleep\n%2\n").arg(first.processId()).arg(QSysInfo::machineHostName()).toUtf8());

    const auto ours = qgetenv("DISPLAY");
    for (const auto &[display, isOther] :
         {std::pair(":0", false), {":0.1", false}, {"", false}, {":1", true}, {"localhost:10.0", true}}) {
        qputenv("DISPLAY", display);
        const SingleInstance second(name);
        ASSERT_FALSE(second.isFirst());
        EXPECT_EQ(second.isInOtherSession(), isOther) << display;
    }
    qputenv("DISPLAY", ours);
    first.kill();
    first.waitForFinished();
    Files::remove(lock);
}

TEST(LoginItem, IsOnlyRememberedBesideTheVPNServiceOfATrial)
{
    const TestWorld world;
    const auto autostart = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/autostart/";
    EXPECT_TRUE(LoginItem().path().startsWith(autostart));
    qputenv("VPN_SERVICE_NAME", "com.tavione.vpn.Trial");
    EXPECT_TRUE(LoginItem().setEnabled(true));
    EXPECT_TRUE(LoginItem().isEnabled());
    EXPECT_FALSE(LoginItem().path().startsWith(autostart));
    qunsetenv("VPN_SERVICE_NAME");
    EXPECT_FALSE(LoginItem().isEnabled());
}

TEST(LoginItem, KeepsWhatThePersonHasAdded)
{
    const TestWorld world;
    auto &item = LoginItem::shared();
    const auto keeps = [&item](const QByteArray &command, const QByteArray &further = {}) {
        const auto entry = "[Desktop Entry]\nExec=" + command + '\n' + further;
        Files::replace(item.path(), entry);
        EXPECT_TRUE(item.setEnabled(true) && item.isEnabled());
        return Files::read(item.path()) == entry;
    };
    const auto program = QCoreApplication::applicationFilePath().toUtf8();
    ASSERT_TRUE(item.setEnabled(true));
    EXPECT_TRUE(keeps('"' + program + '"', "X-GNOME-Autostart-Delay=20\n"));
    EXPECT_TRUE(keeps("sh -c 'sleep 20; " + program + "'"));
    EXPECT_FALSE(keeps('"' + program + '"', "Hidden=true\n"));
    EXPECT_FALSE(keeps("/old" + program)) << "where the program was before an update";
}

TEST(Desktop, OpensOnlyPagesAndItsOwnLinks)
{
    TestWorld world;
    world.desktop.ownSchemes = {"tavione"};
    const QStringList good{"https://example.org/a?b=c", "HTTP://example.org", "tavione://open"};
    const QStringList bad{"",
                          "web_site_url",
                          "https://",
                          "http://p:b",
                          "https:/etc/passwd",
                          "file:///etc/passwd",
                          "smb://host/x",
                          "javascript:alert(1)"};
    for (const auto &link : good)
        EXPECT_TRUE(world.desktop.open(link)) << link.toStdString();
    for (const auto &link : bad)
        EXPECT_FALSE(world.desktop.open(link)) << link.toStdString();
    EXPECT_EQ(world.desktop.opened.size(), good.size());
}

TEST(Desktop, EachFirstLookAtAWindowCountsAsAReturn)
{
    const World world;
    const SystemDesktop desktop;
    EXPECT_FALSE(desktop.isActive);
    QWindow other, window;
    other.showMinimized();
    for (int looks = 0; looks < 2; ++looks) {
        window.show();
        window.requestActivate();
        EXPECT_TRUE(waitUntil([&] { return desktop.isActive.get(); }));
        window.close();
        EXPECT_TRUE(waitUntil([&] { return !desktop.isActive; }));
    }
}

/// The part of the session's portal that tells how things should look.
class Portal : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.portal.Settings")

public:
    using Settings = QMap<QString, QVariantMap>;
    Settings settings;

public Q_SLOTS:
    QMap<QString, QVariantMap> ReadAll(const QStringList &) const { return settings; }

Q_SIGNALS:
    void SettingChanged(const QString &group, const QString &key, const QDBusVariant &value);
};

TEST(Desktop, FollowsWhatTheSessionPrefers)
{
    auto bus = QDBusConnection::sessionBus();
    if (!bus.registerService("org.freedesktop.portal.Desktop"))
        GTEST_SKIP() << "this session has a portal of its own";
    Portal portal;
    bus.registerObject("/org/freedesktop/portal/desktop", &portal, QDBusConnection::ExportAllContents);
    SystemDesktop desktop;

    const auto expect = [&](const Portal::Settings &settings, Desktop::Scheme scheme, bool reducesMotion) {
        portal.settings = settings;
        Q_EMIT portal.SettingChanged("any", "any", QDBusVariant(0));
        waitUntil([&] { return desktop.scheme == scheme && desktop.reducesMotion == reducesMotion; });
    };
    expect({{"org.freedesktop.appearance", {{"color-scheme", 2u}}}}, Desktop::Scheme::Light, false);
    expect({{"org.freedesktop.appearance", {{"color-scheme", 1u}}},
            {"org.gnome.desktop.interface", {{"enable-animations", false}}}},
           Desktop::Scheme::Dark, true);
    expect({{"org.kde.kdeglobals.KDE", {{"AnimationDurationFactor", "0.5"}}}}, Desktop::Scheme::Unknown, false);
    expect({{"org.kde.kdeglobals.KDE", {{"AnimationDurationFactor", "0"}}}}, Desktop::Scheme::Unknown, true);
    bus.unregisterService("org.freedesktop.portal.Desktop");
}

/// What QCoreApplication::quit() does while the loop runs.
static void askToQuit()
{
    QEvent quit(QEvent::Quit);
    QCoreApplication::sendEvent(qApp, &quit);
}

TEST(Quitting, EndsOnlyWhenTheDecisionSaysSo)
{
    TestWorld world;
    auto &quitting = Quitting::shared();
    int decided = 0;
    QObject::connect(&quitting, &Quitting::decided, [&] { ++decided; });
    bool mayEnd = false;
    quitting.decision = [&]() -> Task<bool> {
        co_await sleep(5s);
        co_return mayEnd;
    };
    askToQuit();
    world.advance(5s);
    EXPECT_EQ(decided, 0);

    mayEnd = true;
    askToQuit();
    world.advance(4.9s);
    EXPECT_EQ(decided, 0);
    world.advance(0.1s);
    EXPECT_EQ(decided, 1);
}

TEST(Quitting, TerminationCountsAsSessionEndForHalfAMinute)
{
    TestWorld world;
    auto &quitting = Quitting::shared();
    int decided = 0;
    QObject::connect(&quitting, &Quitting::decided, [&] { ++decided; });
    EXPECT_FALSE(quitting.isSessionEnding());
    raise(SIGTERM);
    waitUntil([&] { return decided == 1; });
    EXPECT_TRUE(quitting.isSessionEnding());
    world.advance(20s);
    raise(SIGTERM);
    waitUntil([&] { return decided == 2; });
    world.advance(29s);
    EXPECT_TRUE(quitting.isSessionEnding());
    world.advance(1s);
    EXPECT_FALSE(quitting.isSessionEnding());
}

TEST(Quitting, LeavesWordWhereTheDisplayGoesFirst)
{
    const TestWorld world;
    OtherProcess program([] {
        Quitting::shared().displayLost = [] { _exit(EXIT_SUCCESS); };
        // As Qt does then.
        std::exit(EXIT_FAILURE);
    });
    EXPECT_TRUE(program.join());
}

TEST(DesktopWindow, RemembersItsFrameUnlessTheScreenIsGone)
{
    TestWorld world;
    QQmlEngine engine;
    const WindowForm form{.title = "Main", .size = {400, 300}, .resizable = true, .frameName = "Frame"};
    const QRect free = QGuiApplication::primaryScreen()->availableGeometry();
    const auto frameAfter = [&](std::optional<QRect> moved) {
        DesktopWindow window(engine, form);
        window.present();
        settle();
        const QRect frame = window.geometry();
        if (moved) {
            window.setGeometry(*moved);
            window.close();
        }
        return frame;
    };
    const QRect first = frameAfter(QRect(20, 30, 500, 350));
    EXPECT_EQ(first.size(), form.size);
    EXPECT_LE((first.center() - free.center()).manhattanLength(), 2);
    EXPECT_EQ(frameAfter(QRect(9000, 9000, 500, 350)), QRect(20, 30, 500, 350));
    EXPECT_TRUE(free.contains(frameAfter(QRect(free.right() - 100, 30, 500, 350))));
    const QRect movedBack = frameAfter({});
    EXPECT_TRUE(free.contains(movedBack));
    EXPECT_EQ(movedBack.size(), QSize(500, 350));
}

TEST(DesktopWindow, FitsASmallScreenWithItsFrame)
{
    TestWorld world;
    QQmlEngine engine;
    const QRect free = QGuiApplication::primaryScreen()->availableGeometry();
    for (const bool resizable : {true, false}) {
        const QSize tooHigh(400, free.height() + 100);
        DesktopWindow window(engine,
                             {.size = tooHigh, .minimumSize = tooHigh, .resizable = resizable, .frameName = "Frame"});
        window.present();
        EXPECT_TRUE(waitUntil([&] { return window.isExposed() && free.contains(window.frameGeometry()); }));
        EXPECT_EQ(window.width(), 400);
        EXPECT_LE(window.height(), free.height() - 40) << "there is no room for a frame";
        window.close();
        const auto kept = Defaults::standard().get("Frame", QVariantList());
        EXPECT_EQ(kept.value(3), tooHigh.height()) << "a larger screen has room for it";
    }
}

TEST(DesktopWindow, TakesThePersonsSizeAgainAtANewScaleOrAfterUndocking)
{
    TestWorld world;
    QQmlEngine engine;
    std::optional<DesktopWindow> window(std::in_place, engine, WindowForm{.size = {400, 300}, .resizable = true});
    window->present();
    settle();
    window->resize(450, 350);
    settle();
    world.advance(3s);

    auto *screen = QGuiApplication::primaryScreen();
    // Which of them comes depends on Qt and the desktop.
    const std::function<void()> signs[] = {
        [&] { Q_EMIT screen->logicalDotsPerInchChanged(192); },
        [&] { Q_EMIT screen->availableGeometryChanged(screen->availableGeometry()); },
        [&] { Q_EMIT qApp->screenRemoved(screen); },
    };
    for (const auto &tell : signs) {
        tell();
        window->resize(225, 140);
        settle();
        for (int i = 0; i < 5; ++i)
            world.advance(1s);
        EXPECT_EQ(window->size(), QSize(450, 350));
    }

    Q_EMIT screen->logicalDotsPerInchChanged(96);
    window.reset();
    world.advance(2s);
}

TEST(DesktopWindow, ASizeThatTheDesktopHasScaledIsNeitherKeptNorRemembered)
{
    TestWorld world;
    QQmlEngine engine;
    DesktopWindow window(engine, {.size = {400, 300}, .resizable = true, .frameName = "Frame"});
    window.present();
    settle();
    const auto scale = [&] {
        window.resize(600, 450);
        settle();
    };
    scale();
    world.advance(3s);
    EXPECT_EQ(window.size(), QSize(400, 300));
    settle();
    scale();
    window.close();
    EXPECT_EQ(Defaults::standard().get("Frame", QVariantList()).mid(2), QVariantList({400, 300}));
}

struct Presses : QObject {
    int count = 0;
    bool eventFilter(QObject *, QEvent *event) override
    {
        count += event->type() == QEvent::MouseButtonPress || event->type() == QEvent::TouchBegin;
        return false;
    }
};

TEST(DesktopWindow, ASecondClickIsNotForWhatTheFirstHasBroughtForward)
{
    TestWorld world;
    QQmlEngine engine;
    DesktopWindow window(engine, {.size = {400, 300}});
    Presses presses;
    window.installEventFilter(&presses);
    const auto press = [&](QPoint place) {
        QMouseEvent event(QEvent::MouseButtonPress, place, window.mapToGlobal(place), Qt::LeftButton, Qt::LeftButton,
                          {});
        QCoreApplication::sendEvent(&window, &event);
    };
    window.present();
    settle();
    QCursor::setPos(window.mapToGlobal(QPoint(50, 50)));
    press({50, 50});
    EXPECT_EQ(presses.count, 1);
    window.present();
    press({50, 50});
    EXPECT_EQ(presses.count, 1);
    QTouchEvent tap(QEvent::TouchBegin);
    QCoreApplication::sendEvent(&window, &tap);
    EXPECT_EQ(presses.count, 1);
    press({90, 50});
    EXPECT_EQ(presses.count, 2);
}

TEST(DesktopWindow, RefusesToCloseWhenNotClosable)
{
    TestWorld world;
    QQmlEngine engine;
    for (const bool closable : {true, false}) {
        DesktopWindow window(engine, {.size = {200, 100}, .closable = closable});
        bool closed = false;
        QObject::connect(&window, &DesktopWindow::closed, [&] { closed = true; });
        window.present();
        window.close();
        EXPECT_EQ(closed, closable);
        EXPECT_EQ(window.isVisible(), !closable);
    }
}

TEST(PanelWindow, StandsBesideTheIconAndInsideTheFreeArea)
{
    const QRect free(0, 30, 1000, 770);
    const QSize size(320, 480);
    const struct {
        QPoint icon;
        QPoint corner;
    } cases[]{
        {{900, 15}, {672, 38}}, // bar at the top
        {{500, 815}, {341, 312}}, // bar at the bottom
        {{5, 400}, {8, 161}}, // bar at the left
    };
    for (const auto &[icon, corner] : cases)
        EXPECT_EQ(PanelWindow::place(size, icon, free), QRect(corner, size));
    EXPECT_EQ(PanelWindow::place({2000, 900}, {5, 5}, free).topLeft(), QPoint(8, 38));
}

static void tellClick(QPoint place)
{
    auto click = QDBusMessage::createMethodCall(QDBusConnection::sessionBus().baseService(), "/StatusNotifierItem",
                                                "org.kde.StatusNotifierItem", "Activate");
    click << place.x() << place.y();
    QDBusConnection::connectToBus(QDBusConnection::SessionBus, "tray").asyncCall(click);
    EXPECT_TRUE(waitUntil([&] { return Tray::clickedAt() == place; }));
}

TEST(PanelWindow, StandsBesideTheClickOrElseInTheUsualCorner)
{
    TestWorld world;
    Tray::shared();
    QQmlEngine engine;
    const QRect free = QGuiApplication::primaryScreen()->availableGeometry();
    ASSERT_GT(QGuiApplication::screens().size(), 1);
    const auto opened = [&] {
        PanelWindow panel(engine, {200, 300});
        panel.toggle({});
        return panel.geometry();
    };
    qputenv("KDE_FULL_SESSION", "true");
    const auto restore = qScopeGuard([language = qgetenv("LANGUAGE")] {
        qunsetenv("KDE_FULL_SESSION");
        qunsetenv("WAYLAND_DISPLAY");
        qputenv("LANGUAGE", language);
    });
    const auto opensBeside = [&](QPoint place, const QRect &screen) {
        qunsetenv("WAYLAND_DISPLAY");
        QCursor::setPos(place);
        const QRect panel = opened();
        EXPECT_TRUE(screen.contains(panel) && !panel.contains(place)) << place.x() << ' ' << place.y();
        EXPECT_TRUE((panel + (QMargins() + 32)).contains(place)) << place.x() << ' ' << place.y();
        qputenv("WAYLAND_DISPLAY", "wayland-0");
        QCursor::setPos(screen.center());
        tellClick(place);
        EXPECT_EQ(opened(), panel) << "where only the tray tells it";
    };
    for (const auto *screen : QGuiApplication::screens()) {
        const QRect all = screen->geometry();
        opensBeside({all.center().x(), all.bottom() - 12}, all);
        opensBeside({all.center().x(), all.top() + 12}, all);
        opensBeside({all.left() + 12, all.center().y()}, all);
        opensBeside({all.right() - 12, all.center().y()}, all);
        qunsetenv("WAYLAND_DISPLAY");
        QCursor::setPos(all.center());
        EXPECT_TRUE(all.contains(opened())) << "where the bar shows hidden icons";
        qputenv("WAYLAND_DISPLAY", "wayland-0");
        tellClick(all.center());
        EXPECT_TRUE(all.contains(opened())) << "where only the tray tells it";
    }
    for (const QPoint unknown : {QPoint(9000, 9000), QPoint(0, 0)}) {
        tellClick(unknown);
        EXPECT_EQ(opened().topRight(), free.topRight() + QPoint(-8, 8));
    }
    qputenv("LANGUAGE", "fa:en");
    EXPECT_EQ(opened().topLeft(), free.topLeft() + QPoint(8, 8));
}

TEST(PanelWindow, StandsBesideTheClickOnAnOrdinaryScreenBesideAScaledOne)
{
    if (qApp->devicePixelRatio() == 1) {
        QProcess scaled;
        scaled.setEnvironment(QProcess::systemEnvironment()
                              << "QT_SCALE_FACTOR=2" << "KDE_FULL_SESSION=true" << "WAYLAND_DISPLAY=wayland-0");
        scaled.start(QCoreApplication::applicationFilePath(),
                     {"--gtest_filter=PanelWindow.StandsBesideTheClickOnAnOrdinaryScreenBesideAScaledOne"});
        EXPECT_TRUE(scaled.waitForFinished() && scaled.exitCode() == 0) << scaled.readAll().toStdString();
        return;
    }
    TestWorld world;
    Tray::shared();
    QQmlEngine engine;
    for (const QPoint place : {QPoint(300, 12), QPoint(12, 300)}) {
        tellClick(place);
        PanelWindow panel(engine, {100, 100});
        panel.toggle({});
        EXPECT_TRUE((panel.geometry() + (QMargins() + 32)).contains(place)) << panel.x() << ' ' << panel.y();
    }
}

TEST(PanelWindow, LeavesTheIconFreeWhereTheBarCountsAsFree)
{
    TestWorld world;
    QQmlEngine engine;
    PanelWindow panel(engine, {200, 3000});
    const QRect free = QGuiApplication::primaryScreen()->availableGeometry();
    for (const int top : {free.top() + 2, free.bottom() - 18}) {
        const QRect icon(free.right() - 18, top, 16, 16);
        panel.toggle(icon);
        EXPECT_TRUE(free.contains(panel.geometry()) && !panel.geometry().intersects(icon)) << top;
        panel.toggle(icon);
    }
}

TEST(PanelWindow, ClosesWithTheFocusAndStaysClosedForThatClick)
{
    TestWorld world;
    QQmlEngine engine;
    PanelWindow panel(engine, {320, 480});
    QQuickItem button(panel.contentItem());
    button.setFocus(true);
    panel.toggle({});
    waitUntil([&] { return panel.isActive(); });
    EXPECT_TRUE(button.hasActiveFocus());

    QWindow sheet;
    sheet.setTransientParent(&panel);
    sheet.show();
    sheet.requestActivate();
    waitUntil([&] { return sheet.isActive(); });
    EXPECT_TRUE(panel.isVisible());

    QWindow other;
    other.show();
    other.requestActivate();
    waitUntil([&] { return !panel.isVisible(); });
    panel.toggle({});
    EXPECT_FALSE(panel.isVisible());
    world.advance(1s);
    panel.toggle({});
    EXPECT_TRUE(panel.isVisible());
    EXPECT_FALSE(button.hasFocus()) << "Return would press what was pressed last";
}

TEST(PanelWindow, OutlivesAWayOverOtherWindowsWhereTheFocusFollowsTheMouse)
{
    TestWorld world;
    const QTemporaryDir folder;
    const QString path = folder.filePath("i3");
    QLocalServer desktop;
    ASSERT_TRUE(desktop.listen(path));
    qputenv("I3SOCK", QFile::encodeName(path));
    const auto restore = qScopeGuard([] { qunsetenv("I3SOCK"); });
    QQmlEngine engine;
    PanelWindow panel(engine, {320, 480});
    panel.toggle({});
    QWindow other;
    other.show();
    const auto cross = [](QWindow &window) {
        window.requestActivate();
        EXPECT_TRUE(waitUntil([&] { return window.isActive(); }));
    };
    cross(panel);
    cross(other);
    world.advance(0.9s);
    cross(panel);
    world.advance(2s);
    EXPECT_TRUE(panel.isVisible());
    cross(other);
    world.advance(1s);
    EXPECT_FALSE(panel.isVisible());

    // What a crashed session has left.
    desktop.close();
    ASSERT_TRUE(QFile(path).open(QFile::WriteOnly));
    world.advance(1s);
    panel.toggle({});
    cross(panel);
    cross(other);
    EXPECT_FALSE(panel.isVisible());
}

#include "DesktopTest.moc"
