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
    connect(item_, &QQuickItem::visibleChanged, this, &Motion::decide);
    connect(item_, &QQuickItem::windowChanged, this, &Motion::followWindow);
    stillness_ = Desktop::shared().reducesMotion.observe([this](bool) { decide(); }, Published<bool>::SkipFirst);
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
        && window_->visibility() != QWindow::Minimized && !Desktop::shared().reducesMotion;
    if (std::exchange(allowed_, allowed) != allowed)
        Q_EMIT changed();
}
