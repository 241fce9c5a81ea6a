#include "Platform/desktop/Fingers.h"

#include <QGuiApplication>
#include <QQuickWindow>
#include <QStyleHints>

/// Whether a finger means one place: it slips in a tap, and doesn't hit the same spot twice.
static bool isNear(QPointF one, QPointF other)
{
    return (one - other).manhattanLength() < 30;
}

bool Fingers::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() != QEvent::TouchEnd || !qobject_cast<QQuickWindow *>(object))
        return false;
    const auto &touch = static_cast<QTouchEvent &>(*event);
    const auto &finger = touch.points().first();
    const Tap tap{finger.pressTimestamp(), finger.globalPressPosition()};
    const bool isTap = isNear(finger.globalPosition(), tap.place);
    const auto interval = quint64(QGuiApplication::styleHints()->mouseDoubleClickInterval());
    const bool isSecond = isTap && first_ && tap.time - first_->time < interval && isNear(tap.place, first_->place);
    if (isSecond) {
        QTouchEvent cancelled(QEvent::TouchCancel, touch.pointingDevice());
        QCoreApplication::sendEvent(object, &cancelled);
    }
    first_ = isTap && !isSecond ? std::optional(tap) : std::nullopt;
    QCoreApplication::postEvent(object, new QEvent(QEvent::Leave));
    return false;
}
