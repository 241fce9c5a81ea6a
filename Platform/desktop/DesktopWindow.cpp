#include "Platform/desktop/DesktopWindow.h"

#include "Platform/defaults/Defaults.h"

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
}

DesktopWindow::~DesktopWindow()
{
    rememberFrame();
}

void DesktopWindow::present()
{
    if (!handle())
        takePlace();
    if (windowStates() & Qt::WindowMinimized)
        setWindowStates(windowStates() & ~Qt::WindowMinimized);
    show();
    raise();
    requestActivate();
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
    // The screen it stood on may be gone.
    const auto *screen = QGuiApplication::screenAt(frame.center());
    if (frame.isValid() && screen) {
        setGeometry(frame & screen->availableGeometry());
    } else {
        const QRect free = QWindow::screen()->availableGeometry();
        setPosition(free.center() - QRect({}, size()).center());
    }
}

void DesktopWindow::rememberFrame() const
{
    if (!form_.frameName.isEmpty() && handle() && !(windowStates() & Qt::WindowMaximized))
        Defaults::standard().set(form_.frameName, QVariantList{x(), y(), width(), height()});
}

void DesktopWindow::closeEvent(QCloseEvent *event)
{
    event->setAccepted(form_.closable);
    if (!form_.closable)
        return;
    rememberFrame();
    Q_EMIT closed();
}
