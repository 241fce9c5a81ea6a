#include "TAVIUIKit/theme/Motion.h"

#include "Platform/desktop/Desktop.h"

#include <QQuickItem>
#include <QQuickWindow>

Motion::Motion(QObject *object) : QObject(object), item_(qobject_cast<QQuickItem *>(object))
{
    while (!item_ && object->parent()) {
        object = object->parent();
        item_ = qobject_cast<QQuickItem *>(object);
    }
    if (!item_)
        return;
    connect(item_, &QQuickItem::visibleChanged, this, &Motion::look);
    connect(item_, &QQuickItem::windowChanged, this, &Motion::followWindow);
    stillness_ =
        Desktop::shared().reducesMotion.observe([this](bool) { Q_EMIT changed(); }, Published<bool>::SkipFirst);
    followWindow(item_->window());
}

void Motion::followWindow(QWindow *window)
{
    if (window_)
        disconnect(window_, nullptr, this, nullptr);
    window_ = window;
    if (window_)
        connect(window_, &QWindow::visibilityChanged, this, &Motion::look);
    look();
}

void Motion::look()
{
    const bool onScreen = window_ && item_->isVisible() && window_->visibility() != QWindow::Hidden
        && window_->visibility() != QWindow::Minimized;
    if (std::exchange(onScreen_, onScreen) != onScreen)
        Q_EMIT changed();
}

bool Motion::isAllowed() const
{
    return onScreen_ && !Desktop::shared().reducesMotion;
}
