#include "Platform/desktop/PanelWindow.h"

#include <QCursor>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QScreen>

PanelWindow::PanelWindow(QQmlEngine &engine) : QQuickView(&engine, nullptr)
{
    setFlags(Qt::Tool | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &PanelWindow::focusMoved);
}

/// A tray stands at the edge of a screen. When the pointer doesn't, its place is unknown too, as on Wayland.
static QPoint anchorOf(const QRect &icon, const QScreen &screen)
{
    if (icon.isValid())
        return icon.center();
    constexpr int bar = 64;
    const QRect all = screen.geometry();
    const QRect free = screen.availableGeometry();
    if (!all.adjusted(bar, bar, -bar, -bar).contains(QCursor::pos()))
        return QCursor::pos();
    return free.bottom() < all.bottom() ? free.bottomRight() : free.topRight();
}

QRect PanelWindow::place(QSize size, QPoint anchor, const QRect &free)
{
    constexpr int gap = 8;
    const QRect room = free.adjusted(gap, gap, -gap, -gap);
    QRect panel({}, size);
    panel.moveCenter(anchor);
    panel.moveRight(std::min(panel.right(), room.right()));
    panel.moveBottom(std::min(panel.bottom(), room.bottom()));
    panel.moveLeft(std::max(panel.left(), room.left()));
    panel.moveTop(std::max(panel.top(), room.top()));
    return panel;
}

void PanelWindow::toggle(const QRect &icon)
{
    // The click on the icon may itself have taken the focus away.
    const bool justClosed = Clock::shared().uptime() - closedAt_ < 0.3;
    if (isVisible() || justClosed) {
        hide();
        return;
    }
    const auto *at = QGuiApplication::screenAt(icon.isValid() ? icon.center() : QCursor::pos());
    const auto &screen = at ? *at : *QWindow::screen();
    hadFocus_ = false;
    setGeometry(place(size(), anchorOf(icon, screen), screen.availableGeometry()));
    show();
    raise();
    requestActivate();
}

void PanelWindow::keyPressEvent(QKeyEvent *event)
{
    QQuickView::keyPressEvent(event);
    if (event->key() == Qt::Key_Escape && !event->isAccepted())
        hide();
}

void PanelWindow::focusMoved(const QWindow *window)
{
    while (window && window != this)
        window = window->transientParent();
    if (window) {
        hadFocus_ = true;
    } else if (isVisible() && hadFocus_) {
        closedAt_ = Clock::shared().uptime();
        hide();
    }
}
