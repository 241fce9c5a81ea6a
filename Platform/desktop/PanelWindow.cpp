#include "Platform/desktop/PanelWindow.h"

#include <QCursor>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QQuickItem>
#include <QScreen>

#include <xcb/xcb.h>

PanelWindow::PanelWindow(QQmlEngine &engine) : QQuickView(&engine, nullptr)
{
    setFlags(Qt::Tool | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &PanelWindow::focusMoved);
}

/// The panel is no window to switch to. On X11 Qt has no flag that says so.
static void leaveTaskbar(const QWindow &panel)
{
    const auto *x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    auto *server = x11 ? x11->connection() : nullptr;
    if (!server)
        return;
    const auto atom = [server](const QByteArray &name) {
        const auto request = xcb_intern_atom(server, false, quint16(name.size()), name.constData());
        const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&free)> reply(
            xcb_intern_atom_reply(server, request, nullptr), free);
        return reply ? reply->atom : XCB_ATOM_NONE;
    };
    const auto skip = atom("_NET_WM_STATE_SKIP_TASKBAR");
    xcb_change_property(server, XCB_PROP_MODE_APPEND, xcb_window_t(panel.winId()), atom("_NET_WM_STATE"), XCB_ATOM_ATOM,
                        32, 1, &skip);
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
    const bool justClosed = Clock::shared().uptime() - closedAt_ < 0.3s;
    if (isVisible() || justClosed) {
        hide();
        return;
    }
    const auto *at = QGuiApplication::screenAt(icon.isValid() ? icon.center() : QCursor::pos());
    const auto &screen = at ? *at : *QWindow::screen();
    hadFocus_ = false;
    leaveTaskbar(*this);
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

void PanelWindow::hideEvent(QHideEvent *event)
{
    QQuickView::hideEvent(event);
    // When the panel opens again, Return must not press the button that was pressed last.
    auto *focused = contentItem();
    while (focused->scopedFocusItem())
        focused = focused->scopedFocusItem();
    if (!focused->isFocusScope())
        focused->setFocus(false);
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
