#include "Platform/desktop/DesktopWindow.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/Application.h"
#include "Platform/desktop/ScreenScale.h"
#include "Platform/desktop/TilingDesktop.h"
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
    if (!TilingDesktop::isSway()) {
        whenScaleChanges(*this, [this] {
            if (handle())
                takeSize();
        });
    }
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
    // Only a new one comes to where the person is.
    if (wasOpen && !isActive() && TilingDesktop::isSway())
        hide();
    if (windowStates() & Qt::WindowMinimized)
        setWindowStates(windowStates() & ~Qt::WindowMinimized);
    show();
    raise();
    // Only a person asks for what is open already.
    if (wasOpen) {
        noteOpening(*this);
        X11::bringForward(*this);
    }
    requestActivate();
    if (modality() == Qt::NonModal)
        bringQuestion();
}

bool DesktopWindow::bringQuestion()
{
    auto *question = qobject_cast<DesktopWindow *>(QGuiApplication::modalWindow());
    if (!question || !TilingDesktop::isSway())
        return false;
    question->present();
    return true;
}

void DesktopWindow::colorFrame()
{
    if (handle())
        X11::colorFrame(*this, color().lightnessF() < 0.5);
}

void DesktopWindow::takePlace()
{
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
        size_ = frame.size();
        setPosition(frame.topLeft());
    } else {
        size_ = form_.size.isEmpty() ? size() : form_.size;
        setPosition(X11::freeArea(*screen()).center() - QRect({}, size_).center());
    }
    takeSize();
}

void DesktopWindow::takeSize()
{
    setMinimumSize(form_.resizable ? form_.minimumSize : size_);
    if (!form_.resizable)
        setMaximumSize(size_);
    setGeometry(QRect(position(), size_));
    stayInside();
}

/// Whether only the scale has changed, apart from what rounding does.
static bool isScaled(QSize size, QSize before)
{
    const int difference = size.width() * before.height() - size.height() * before.width();
    return size != before && std::abs(difference) <= before.width() + before.height();
}

void DesktopWindow::resizeEvent(QResizeEvent *event)
{
    QQuickView::resizeEvent(event);
    isScaled_ = event->oldSize() == givenSize_ && isScaled(event->size(), givenSize_);
    // Some desktops tell only later why: that the window is maximised, or has followed the screen's scale.
    atRest_ = Clock::shared().after(3s, [this] { noteSize(); });
}

void DesktopWindow::noteSize()
{
    if (windowStates() != Qt::WindowNoState || size() == givenSize_)
        return;
    if (isScaled_ && !TilingDesktop::isSway())
        takeSize();
    else
        size_ = givenSize_ = size();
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
    const QRect room = X11::freeArea(*screen()) - frameMargins();
    QRect place = inside(geometry(), room);
    // Plasma would maximise a window that fills the height as soon as it has its frame.
    if (!frame_)
        place.setHeight(std::min(place.height(), room.height() - 40));
    setMinimumSize(minimumSize().boundedTo(place.size()));
    if (!form_.resizable)
        setMaximumSize(place.size());
    if (place != geometry())
        setGeometry(place);
    givenSize_ = place.size();
}

void DesktopWindow::exposeEvent(QExposeEvent *event)
{
    // Some desktops put their frame around the window only after they have shown it.
    if (isExposed() && windowStates() == Qt::WindowNoState && std::exchange(frame_, frameMargins()) != frameMargins())
        stayInside();
    QQuickView::exposeEvent(event);
}

void DesktopWindow::rememberFrame()
{
    if (form_.frameName.isEmpty() || !handle() || windowStates() & Qt::WindowMaximized)
        return;
    noteSize();
    Defaults::standard().set(form_.frameName, QVariantList{x(), y(), size_.width(), size_.height()});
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
