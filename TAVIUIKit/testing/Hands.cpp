#include "TAVIUIKit/testing/Hands.h"

#include "Platform/testing/TestWorld.h"

#include <gtest/gtest.h>

#include <QStyleHints>
#include <QTest>

namespace {

/// The item and all in it, in the order in which they are drawn.
void collect(QQuickItem *item, QList<QQuickItem *> &items)
{
    items << item;
    auto children = item->childItems();
    std::ranges::stable_sort(children, {}, &QQuickItem::z);
    for (auto *child : std::as_const(children))
        collect(child, items);
}

QList<QQuickItem *> itemsOf(const QQuickWindow &window)
{
    QList<QQuickItem *> items;
    collect(window.contentItem(), items);
    return items;
}

QPoint middleOf(const QQuickItem &item)
{
    return item.mapToScene({item.width() / 2, item.height() / 2}).toPoint();
}

/// A stack of pages drops presses while it slides, also when the eye no longer sees it move.
bool isOnSlidingPage(const QQuickItem *item)
{
    return item
        && ((item->inherits("QQuickStackView") && item->property("busy").toBool())
            || isOnSlidingPage(item->parentItem()));
}

/// A layer takes presses until it has faded away.
bool isBelowFadingLayer(const QQuickItem *item)
{
    return std::ranges::any_of(itemsOf(*item->window()), [item](const QQuickItem *other) {
        return other->inherits("QQuickPopupItem") && other->isVisible() && other->opacity() < 1
            && !other->isAncestorOf(item);
    });
}

void bringIntoView(QQuickItem *item)
{
    for (auto *around = item->parentItem(); around; around = around->parentItem())
        if (around->metaObject()->indexOfMethod("reveal(QVariant)") >= 0)
            QMetaObject::invokeMethod(around, "reveal", Q_ARG(QVariant, QVariant::fromValue(item)));
}

} // namespace

void Hands::turnTo(QQuickWindow &window)
{
    window_ = &window;
    window.setVisible(true);
    window.requestActivate();
    waitUntil([&] { return window.isActive() && window.isExposed(); });
}

QQuickWindow &Hands::window() const
{
    if (!window_)
        throw std::runtime_error("the window is gone");
    return *window_;
}

QQuickItem *Hands::find(const QString &name) const
{
    const auto fit = [&name](const QQuickItem *item) {
        if (!item->isVisible())
            return 0;
        if (item->objectName() == name)
            return 3;
        if (item->property("text") != name && item->property("title") != name)
            return 0;
        return item->activeFocusOnTab() ? 2 : 1;
    };
    auto items = itemsOf(window());
    std::ranges::reverse(items);
    auto *best = *std::ranges::max_element(items, {}, fit);
    return fit(best) ? best : nullptr;
}

bool Hands::waitFor(const QString &name) const
{
    return waitUntil([&] { return sees(name); });
}

QQuickItem *Hands::item(const QString &name) const
{
    if (!waitFor(name))
        throw std::runtime_error(QString("no \"%1\" among: %2").arg(name, texts().join(" | ")).toStdString());
    return find(name);
}

QStringList Hands::texts() const
{
    QStringList texts;
    for (const auto *item : itemsOf(window())) {
        const bool writes =
            item->inherits("QQuickText") || item->inherits("QQuickTextEdit") || item->inherits("QQuickTextInput");
        if (writes && item->isVisible())
            texts << item->property("text").toString();
    }
    texts.removeAll(QString());
    return texts;
}

/// Where the item is once it is in sight, stands still, and can be pressed.
QPoint Hands::reach(const QString &name) const
{
    std::optional<QPoint> before;
    waitUntil([&] {
        QTest::qWait(20);
        // Drawing lays out what has changed.
        window().grabWindow();
        bringIntoView(item(name));
        const auto *aim = item(name);
        const QPoint place = middleOf(*aim);
        return std::exchange(before, place) == place && !isOnSlidingPage(aim) && !isBelowFadingLayer(aim);
    });
    return *before;
}

void Hands::click(const QString &name)
{
    click(reach(name));
}

void Hands::click(QPoint place)
{
    QTest::mouseClick(&window(), Qt::LeftButton, Qt::NoModifier, place);
    settle();
}

void Hands::doubleClick(const QString &name)
{
    QTest::mouseDClick(&window(), Qt::LeftButton, Qt::NoModifier, reach(name));
    settle();
}

/// The one that the tests' fingers touch.
static QPointingDevice *touchscreen()
{
    static auto *device = QTest::createTouchDevice();
    return device;
}

/// As on X11, where no two touches have the same number.
static int nextTouch()
{
    static int last = 0;
    return ++last;
}

void Hands::drag(const QString &name, QPoint way)
{
    const QPoint place = middleOf(*item(name));
    const int touch = nextTouch();
    QTest::touchEvent(&window(), touchscreen()).press(touch, place);
    for (int step = 1; step <= 4 && !way.isNull(); ++step)
        QTest::touchEvent(&window(), touchscreen()).move(touch, place + way * step / 4);
    QTest::touchEvent(&window(), touchscreen()).release(touch, place + way);
    settle();
}

void Hands::rest(const QString &name, std::optional<int> duration)
{
    const QPoint place = middleOf(*item(name));
    const int touch = nextTouch();
    QTest::touchEvent(&window(), touchscreen()).press(touch, place);
    QTest::qWait(duration.value_or(QGuiApplication::styleHints()->mousePressAndHoldInterval() + 100));
    QTest::touchEvent(&window(), touchscreen()).release(touch, place);
    settle();
}

void Hands::press(Qt::Key key, Qt::KeyboardModifiers modifiers)
{
    // Or the application takes it for the same key, held.
    QTest::qSleep(1);
    QTest::keyClick(&window(), key, modifiers);
    settle();
}

void Hands::hold(Qt::Key key)
{
    const auto send = [&](QEvent::Type type, bool isRepeated) {
        QKeyEvent event(type, key, {}, {}, isRepeated);
        QCoreApplication::sendEvent(&window(), &event);
        settle();
    };
    send(QEvent::KeyPress, false);
    for (int repeats = 0; repeats < 3; ++repeats) {
        send(QEvent::KeyRelease, true);
        send(QEvent::KeyPress, true);
    }
    send(QEvent::KeyRelease, false);
}

void Hands::type(const QString &text)
{
    for (const char32_t letter : text.toUcs4()) {
        const auto key = Qt::Key(QChar::toUpper(letter));
        QTest::sendKeyEvent(QTest::Click, &window(), key, QString::fromUcs4(&letter, 1), Qt::NoModifier);
    }
    settle();
}

void Hands::type(const QString &name, const QString &text)
{
    click(name);
    type(text);
}

void Hands::scroll(const QString &name, int notches)
{
    const QPoint place = middleOf(*item(name));
    QWheelEvent wheel(place, window().mapToGlobal(place), {}, {0, -120 * notches}, {}, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(&window(), &wheel);
    settle();
}

QString Hands::focus() const
{
    const auto *focused = window().activeFocusItem();
    for (const auto *item = focused; item; item = item->parentItem())
        if (!item->objectName().isEmpty())
            return item->objectName();
    return focused ? focused->property("text").toString() : QString();
}

QStringList Hands::tabRound()
{
    QStringList reached;
    for (press(Qt::Key_Tab); !reached.contains(focus()) && reached.size() < 100; press(Qt::Key_Tab))
        reached << focus();
    return reached;
}

void Hands::tabTo(const QString &name)
{
    for (int presses = 0; presses < 100; ++presses, press(Qt::Key_Tab)) {
        const auto *wanted = item(name);
        if (wanted->hasActiveFocus() || wanted->isAncestorOf(window().activeFocusItem()))
            return;
    }
    throw std::runtime_error("Tab doesn't reach " + name.toStdString());
}
