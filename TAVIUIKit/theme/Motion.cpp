#include "TAVIUIKit/theme/Motion.h"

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
    connect(item_, &QQuickItem::visibleChanged, this, &Motion::decide);
    connect(item_, &QQuickItem::windowChanged, this, &Motion::followWindow);
    followWindow(item_->window());
}

void Motion::followWindow(QWindow *window)
{
    if (window_)
        disconnect(window_, nullptr, this, nullptr);
    window_ = window;
    if (window_)
        connect(window_, &QWindow::visibilityChanged, this, &Motion::decide);
    decide();
}

void Motion::decide()
{
    const bool allowed = window_ && item_->isVisible() && window_->visibility() != QWindow::Hidden
        && window_->visibility() != QWindow::Minimized;
    if (std::exchange(allowed_, allowed) != allowed)
        Q_EMIT changed();
}
