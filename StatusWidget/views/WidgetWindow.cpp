#include "StatusWidget/views/WidgetWindow.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/PanelWindow.h"
#include "Platform/desktop/ScreenScale.h"
#include "Platform/desktop/X11.h"
#include "Platform/texts/Texts.h"
#include "Platform/values/Messages.h"
#include "StatusWidget/views/VPNWidgetModel.h"
#include "TAVICore/brand/BrandNames.h"

#include <QActionGroup>
#include <QMenu>
#include <QPainterPath>
#include <QStyleHints>

namespace {

constexpr auto familyKey = "widgetFamily";
constexpr auto placeKey = "widgetPlace";
/// The screen's name, and the place on it. The place above counts from the first screen, wherever that stands.
constexpr auto placeOnScreenKey = "widgetPlaceOnScreen";

const struct {
    QSize size;
    const char *name;
    const char *view;
} families[] = {{{170, 170}, textKey("widget_size_small"), "VPNSmallView.qml"},
                {{364, 170}, textKey("widget_size_medium"), "VPNMediumView.qml"},
                {{364, 382}, textKey("widget_size_large"), "VPNLargeView.qml"}};

/// Round corners also where the desktop can't show a transparent window.
QRegion outline(QSize size)
{
    QPainterPath path;
    path.addRoundedRect(QRect({}, size), 20, 20);
    return path.toFillPolygon().toPolygon();
}

/// Where the person has put it, or else the first screen's corner.
QPoint keptCorner()
{
    const auto onScreen = Defaults::standard().get(placeOnScreenKey, QVariantList());
    for (const auto *screen : QGuiApplication::screens()) {
        if (onScreen.size() == 3 && onScreen[0] == screen->name())
            return screen->geometry().topLeft() + QPoint(onScreen[1].toInt(), onScreen[2].toInt());
    }
    const auto kept = Defaults::standard().get(placeKey, QVariantList());
    return kept.size() == 2 ? QPoint(kept[0].toInt(), kept[1].toInt())
                            : X11::freeArea(*QGuiApplication::primaryScreen(), 0).topRight();
}

/// Inside the screen, but over a bar that only may be there: the widget lies below it.
QPoint inside(const QScreen &screen, QRect window)
{
    return PanelWindow::place(window.size(), window.center(), X11::freeArea(screen, 0)).topLeft();
}

} // namespace

WidgetWindow::WidgetWindow(QQmlEngine &engine) : QQuickView(&engine, nullptr)
{
    setTitle(brandDisplayName());
    // No tool window: some desktops hide those while their program is not in front.
    setFlags(Qt::Window | Qt::FramelessWindowHint | Qt::WindowStaysOnBottomHint);
    setProperty("_q_showWithoutActivating", true);
    auto pixels = requestedFormat();
    pixels.setAlphaBufferSize(8);
    setFormat(pixels);
    setColor(Qt::transparent);
    X11::keepOffLists(*this);
    X11::putOnAllWorkspaces(*this);

    setResizeMode(SizeRootObjectToView);
    setSource(QUrl("qrc:/qml/StatusWidget/VPNWidgetEntryView.qml"));
    setFamily(Family(std::clamp<int>(Defaults::standard().get<int>(familyKey, Medium), Small, Large)));
    // At a login the screens may come after the widget.
    connect(qApp, &QGuiApplication::screenAdded, this, &WidgetWindow::takePlace, Qt::QueuedConnection);
    whenScaleChanges(*this, [this] { takePlace(); });
}

void WidgetWindow::setFamily(Family family)
{
    family_ = family;
    Defaults::standard().set(familyKey, int(family));
    rootObject()->setProperty("layout", families[family].view);
    takePlace();
}

void WidgetWindow::takePlace()
{
    const QSize size = families[family_].size;
    const QPoint corner = keptCorner();
    const auto *screen = QGuiApplication::screenAt(corner);
    setMinimumSize(size);
    setMaximumSize(size);
    setGeometry({inside(screen ? *screen : *QGuiApplication::primaryScreen(), {corner, size}), size});
    if (X11::server())
        setMask(outline(size));
}

void WidgetWindow::showMenu(QPoint place)
{
    auto *menu = new QMenu;
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->setLayoutDirection(Texts::shared().direction());
    auto *sizes = new QActionGroup(menu);
    for (const auto family : {Small, Medium, Large}) {
        auto *size = menu->addAction(localized(families[family].name), this, [this, family] { setFamily(family); });
        size->setActionGroup(sizes);
        size->setCheckable(true);
        size->setChecked(family == family_);
    }
    menu->addSeparator();
    menu->addAction(localized("widget_open_application"), [] { post(ApplicationWanted{}); });
    menu->addAction(localized("close"), this, &WidgetWindow::dismissed);
    menu->winId();
    menu->windowHandle()->setTransientParent(this);
    menu->popup(place);
}

bool WidgetWindow::event(QEvent *event)
{
    // The keyboard's menu key.
    if (event->type() == QEvent::ContextMenu
        && static_cast<QContextMenuEvent *>(event)->reason() != QContextMenuEvent::Mouse)
        showMenu(geometry().center());
    // Qt makes the left mouse button's events of a touch that nobody takes.
    if (dynamic_cast<QTouchEvent *>(event)) {
        isCancelled_ |= event->type() == QEvent::TouchCancel;
        event->ignore();
        return false;
    }
    return QQuickView::event(event);
}

/// What was pressed isn't clicked. The window itself doesn't know what a finger has pressed.
static void letGo(QMouseEvent &event)
{
    event.setExclusiveGrabber(event.point(0), nullptr);
}

void WidgetWindow::exposeEvent(QExposeEvent *event)
{
    // i3 moves it by the height of the title that it doesn't have.
    if (isExposed() && !std::exchange(wasShown_, true))
        takePlace();
    QQuickView::exposeEvent(event);
}

void WidgetWindow::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::RightButton)
        return showMenu(event->globalPosition().toPoint());
    grip_ = event->position().toPoint();
    pressedAt_ = event->timestamp();
    isDragged_ = isCancelled_ = false;
    QQuickView::mousePressEvent(event);
}

void WidgetWindow::mouseMoveEvent(QMouseEvent *event)
{
    const int distance = (event->position().toPoint() - grip_).manhattanLength();
    if (event->buttons() != Qt::LeftButton || (!isDragged_ && distance < qApp->styleHints()->startDragDistance()))
        return QQuickView::mouseMoveEvent(event);

    letGo(*event);
    if (QGuiApplication::platformName().startsWith("wayland")) {
        startSystemMove();
    } else {
        isDragged_ = true;
        setPosition(event->globalPosition().toPoint() - grip_);
    }
}

void WidgetWindow::mouseReleaseEvent(QMouseEvent *event)
{
    if (std::exchange(isDragged_, false)) {
        const auto *at = QGuiApplication::screenAt(event->globalPosition().toPoint());
        const auto &its = at ? *at : *screen();
        const QPoint place = inside(its, {event->globalPosition().toPoint() - grip_, size()});
        const QPoint onScreen = place - its.geometry().topLeft();
        Defaults::standard().set(placeKey, QVariantList{place.x(), place.y()});
        Defaults::standard().set(placeOnScreenKey, QVariantList{its.name(), onScreen.x(), onScreen.y()});
        takePlace();
    } else if (isCancelled_) {
        letGo(*event);
    } else if (event->source() == Qt::MouseEventSynthesizedByQt
               && event->timestamp() - pressedAt_ > quint64(qApp->styleHints()->mousePressAndHoldInterval())) {
        // A finger has no other button, but may rest.
        letGo(*event);
        showMenu(event->globalPosition().toPoint());
    }
    QQuickView::mouseReleaseEvent(event);
}
