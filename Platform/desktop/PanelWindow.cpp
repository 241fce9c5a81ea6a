#include "Platform/desktop/PanelWindow.h"

#include "Platform/desktop/DesktopWindow.h"
#include "Platform/desktop/ScreenScale.h"
#include "Platform/desktop/TilingDesktop.h"
#include "Platform/desktop/Tray.h"
#include "Platform/desktop/X11.h"
#include "Platform/texts/Direction.h"

#include <QCursor>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QQuickItem>
#include <QScreen>

PanelWindow::PanelWindow(QQmlEngine &engine, QSize size) : QQuickView(&engine, nullptr), size_(size)
{
    takeSize();
    // No tool window: some desktops open those where the program's other windows are.
    setFlags(Qt::Window | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &PanelWindow::focusMoved);
    whenScaleChanges(*this, [this] {
        // Qt takes as many pixels as the new scale needs only once it has drawn the window at another size.
        if (handle())
            grabWindow();
        takeSize();
    });
}

/// Whether windows can be partly transparent.
static bool isComposited()
{
    return QGuiApplication::platformName().startsWith("wayland") || X11::managerOf("_NET_WM_CM");
}

/// More than the height of any bar with a tray.
constexpr int bar = 64;

static bool isAtEdge(QPoint place, const QScreen &screen)
{
    return !screen.geometry().adjusted(bar, bar, -bar, -bar).contains(place);
}

/// Where the person has clicked, or nothing.
static QPoint clickedPlace()
{
    if (!qEnvironmentVariableIsSet("WAYLAND_DISPLAY"))
        return QCursor::pos();
    // In a Wayland session the pointer is seen only over X11's own windows. What the tray tells is of use on Plasma
    // alone, which can have it at any edge: others count in units of their own.
    if (!qEnvironmentVariableIsSet("KDE_FULL_SESSION") || Tray::clickedAt().isNull())
        return {};
    QPoint likeliest;
    for (const auto *screen : QGuiApplication::screens()) {
        const double largest = screen->devicePixelRatio();
        const QPoint corner = screen->geometry().topLeft();
        // It counts in the screen's pixels, but from where its corner is without the scale. X11 knows only the largest
        // scale of all screens, and the one beside that mostly has none. So that is tried first: the end of a scaled
        // screen's bar, where its tray stands, lies further out than an ordinary screen reaches.
        const QPoint inside = Tray::clickedAt() - corner / largest;
        const double least = QGuiApplication::screens().size() > 1 ? 1.0 : largest;
        for (const double scale : {least, largest}) {
            if (!QRect({}, screen->size()).contains(inside / scale))
                continue;
            const QPoint place = corner + inside / scale;
            if (isAtEdge(place, *screen))
                return place;
            if (likeliest.isNull())
                likeliest = place;
        }
    }
    return likeliest;
}

/// The corner in which most desktops have their tray.
static QPoint usualCorner(const QScreen &screen)
{
    const QRect free = X11::freeArea(screen);
    // A desktop that reads from right to left has its bar mirrored.
    const bool isMirrored = directionOf(QLocale::system().uiLanguages().value(0)) == Qt::RightToLeft;
    return {isMirrored ? free.left() : free.right(),
            free.bottom() < screen.geometry().bottom() ? free.bottom() : free.top()};
}

/// The part of the screen that the panel may cover. Some desktops count the bar with the icon as free.
static QRect roomBeside(const QRect &icon, const QScreen &screen)
{
    QRect free = X11::freeArea(screen, icon.isValid() ? 0 : bar);
    if (!icon.isValid() || !free.contains(icon.center()))
        return free;
    if (free.bottom() - icon.top() < bar)
        free.setBottom(icon.top());
    else if (icon.bottom() - free.top() < bar)
        free.setTop(icon.bottom());
    else if (icon.right() - free.left() < bar)
        free.setLeft(icon.right());
    else if (free.right() - icon.left() < bar)
        free.setRight(icon.left());
    return free;
}

/// Between the panel and what is around it.
constexpr int gap = 8;

QRect PanelWindow::place(QSize size, QPoint anchor, const QRect &free)
{
    const QRect room = free.adjusted(gap, gap, -gap, -gap);
    QRect panel({}, size);
    panel.moveCenter(anchor);
    panel.moveRight(std::min(panel.right(), room.right()));
    panel.moveBottom(std::min(panel.bottom(), room.bottom()));
    panel.moveLeft(std::max(panel.left(), room.left()));
    panel.moveTop(std::max(panel.top(), room.top()));
    return panel;
}

void PanelWindow::toggle(const QRect &knownIcon)
{
    // The click on the icon may itself have taken the focus away.
    const bool justClosed = Clock::shared().uptime() - closedAt_ < 0.3s;
    if (isVisible() || justClosed) {
        hide();
        return;
    }
    // Before its answer, the panel would take no click.
    if (DesktopWindow::bringQuestion())
        return;
    const QPoint click = knownIcon.isValid() ? knownIcon.center() : clickedPlace();
    const auto *at = click.isNull() ? nullptr : QGuiApplication::screenAt(click);
    const auto &screen = at ? *at : *QGuiApplication::primaryScreen();
    // A tray stands at an edge. Any other place is wrong, or in a popup with the icons that the bar hides.
    const QRect icon =
        at && !knownIcon.isValid() && isAtEdge(click, *at) ? QRect(click, click) + (QMargins() + 22) : knownIcon;
    hadFocus_ = false;
    setInset(isComposited() ? 12 : 0);
    X11::keepOffLists(*this);
    room_ = roomBeside(icon, screen) + (QMargins() + inset_ / 2);
    takeSize();
    place_ = place(size(), icon.isValid() ? icon.center() : usualCorner(screen), room_);
    setGeometry(*place_);
    show();
    raise();
    X11::bringForward(*this);
    requestActivate();
}

void PanelWindow::setInset(int inset)
{
    if (inset == inset_)
        return;
    // A window gets its transparency only when it is made.
    destroy();
    inset_ = inset;
    takeSize();
    Q_EMIT insetChanged();
    auto pixels = requestedFormat();
    pixels.setAlphaBufferSize(inset ? 8 : 0);
    setFormat(pixels);
}

void PanelWindow::takeSize()
{
    QSize size = size_ + 2 * QSize(inset_, inset_);
    if (room_.isValid())
        size = size.boundedTo(room_.size() - 2 * QSize(gap, gap));
    // Tiling desktops fill their free space with any window that could have another size.
    setMinimumSize(size);
    setMaximumSize(size);
    resize(size);
}

bool PanelWindow::event(QEvent *event)
{
    // In a Wayland session, X11 takes the pointer to be where it last saw it, such as on the button that has closed the
    // panel. When the pointer does come, it moves.
    if (event->type() == QEvent::Enter && X11::server() && qEnvironmentVariableIsSet("WAYLAND_DISPLAY"))
        return true;
    return QQuickView::event(event);
}

void PanelWindow::keyPressEvent(QKeyEvent *event)
{
    QQuickView::keyPressEvent(event);
    if (event->key() == Qt::Key_Escape && !event->isAccepted())
        hide();
}

void PanelWindow::exposeEvent(QExposeEvent *event)
{
    // Where windows have a title, i3 moves this one by its height.
    if (isExposed() && place_)
        setGeometry(*std::exchange(place_, {}));
    QQuickView::exposeEvent(event);
}

void PanelWindow::hideEvent(QHideEvent *event)
{
    QQuickView::hideEvent(event);
    leaving_.stop();
    // On Wayland no hidden window hears of it, and the button that was under the pointer would stay highlighted.
    QEvent leave(QEvent::Leave);
    QCoreApplication::sendEvent(this, &leave);
    // When the panel opens again, Return must not press the button that was pressed last.
    auto *focused = contentItem();
    while (focused->scopedFocusItem())
        focused = focused->scopedFocusItem();
    if (!focused->isFocusScope())
        focused->setFocus(false);
}

void PanelWindow::focusMoved(const QWindow *window)
{
    const auto *owner = window;
    while (owner && owner != this)
        owner = owner->transientParent();
    const auto sheet = std::exchange(sheet_, {});
    leaving_.stop();
    if (owner) {
        hadFocus_ = true;
        if (window != this)
            sheet_ = window;
    } else if (isVisible() && sheet && !(*sheet && (*sheet)->isVisible())) {
        // The sheet has closed: the person has not turned away.
        hadFocus_ = false;
        requestActivate();
    } else if (isVisible() && hadFocus_) {
        const auto leave = [this] {
            closedAt_ = Clock::shared().uptime();
            hide();
        };
        // On its way from the icon to the panel, the pointer may cross other windows.
        if (TilingDesktop::isSwayOrI3())
            leaving_ = Clock::shared().after(1s, leave);
        else
            leave();
    }
}
