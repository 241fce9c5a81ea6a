#include "Platform/desktop/DesktopWindow.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/X11.h"

#include <QCloseEvent>
#include <QGuiApplication>
#include <QScreen>

DesktopWindow::DesktopWindow(QQmlEngine &engine, const WindowForm &form) : QQuickView(&engine, nullptr), form_(form)
{
    setTitle(form.title);
    auto flags = Qt::Window | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowSystemMenuHint;
    flags.setFlag(Qt::WindowCloseButtonHint, form.closable);
    flags.setFlag(Qt::WindowMinimizeButtonHint, form.minimizable);
    flags.setFlag(Qt::WindowMaximizeButtonHint, form.resizable);
    setFlags(flags);
    setResizeMode(form.size.isEmpty() ? SizeViewToRootObject : SizeRootObjectToView);
    connect(this, &QQuickWindow::colorChanged, this, &DesktopWindow::colorFrame);
}

DesktopWindow::~DesktopWindow()
{
    rememberFrame();
}

void DesktopWindow::present()
{
    const bool wasOpen = isVisible();
    if (!handle()) {
        takePlace();
        create();
        colorFrame();
        if (form_.onAllWorkspaces)
            X11::putOnAllWorkspaces(*this);
    }
    if (windowStates() & Qt::WindowMinimized)
        setWindowStates(windowStates() & ~Qt::WindowMinimized);
    show();
    raise();
    // Only a person asks for what is open already.
    if (wasOpen)
        X11::bringForward(*this);
    requestActivate();
}

void DesktopWindow::colorFrame()
{
    if (handle())
        X11::colorFrame(*this, color().lightnessF() < 0.5);
}

void DesktopWindow::takePlace()
{
    if (!form_.size.isEmpty())
        resize(form_.size);
    setMinimumSize(form_.resizable ? form_.minimumSize : size());
    if (!form_.resizable)
        setMaximumSize(size());

    const auto kept = Defaults::standard().get<QVariantList>(form_.frameName).value_or(QVariantList());
    const QRect frame =
        kept.size() == 4 ? QRect(kept[0].toInt(), kept[1].toInt(), kept[2].toInt(), kept[3].toInt()) : QRect();
    const auto overlap = [&frame](const QScreen *screen) {
        const QRect common = frame & screen->geometry();
        return common.width() * common.height();
    };
    auto *last = std::ranges::max(QGuiApplication::screens(), {}, overlap);
    // The screen it stood on may be gone.
    if (overlap(last) > 0) {
        setScreen(last);
        setGeometry(frame);
    } else {
        setGeometry(QRect(screen()->availableGeometry().center() - QRect({}, size()).center(), size()));
    }
    stayInside();
}

/// The window moved into the room, and made smaller only if that isn't enough.
static QRect inside(QRect window, const QRect &room)
{
    window.setSize(window.size().boundedTo(room.size()));
    window.moveTo(std::clamp(window.x(), room.left(), room.right() + 1 - window.width()),
                  std::clamp(window.y(), room.top(), room.bottom() + 1 - window.height()));
    return window;
}

void DesktopWindow::stayInside()
{
    const QRect room = screen()->availableGeometry() - frameMargins();
    QRect place = inside(geometry(), room);
    // Plasma would maximise a window that fills the height as soon as it has its frame.
    if (!frame_)
        place.setHeight(std::min(place.height(), room.height() - 40));
    setMinimumSize(minimumSize().boundedTo(place.size()));
    if (!form_.resizable)
        setMaximumSize(place.size());
    if (place != geometry())
        setGeometry(place);
}

void DesktopWindow::exposeEvent(QExposeEvent *event)
{
    // Some desktops put their frame around the window only after they have shown it.
    if (isExposed() && windowStates() == Qt::WindowNoState && std::exchange(frame_, frameMargins()) != frameMargins())
        stayInside();
    QQuickView::exposeEvent(event);
}

void DesktopWindow::rememberFrame() const
{
    if (!form_.frameName.isEmpty() && handle() && !(windowStates() & Qt::WindowMaximized))
        Defaults::standard().set(form_.frameName, QVariantList{x(), y(), width(), height()});
}

void DesktopWindow::keyPressEvent(QKeyEvent *event)
{
    QQuickView::keyPressEvent(event);
    if (form_.closesByEscape && event->key() == Qt::Key_Escape && !event->isAccepted())
        close();
}

void DesktopWindow::closeEvent(QCloseEvent *event)
{
    event->setAccepted(form_.closable);
    if (!form_.closable)
        return;
    rememberFrame();
    Q_EMIT closed();
}
