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
    if ((event->type() != QEvent::TouchEnd && event->type() != QEvent::TouchUpdate)
        || !qobject_cast<QQuickWindow *>(object))
        return false;
    const auto &touch = static_cast<QTouchEvent &>(*event);
    // Others may stay on the screen, such as a thumb that holds it.
    const auto finger = std::ranges::find(touch.points(), QEventPoint::Released, &QEventPoint::state);
    if (finger == touch.points().end())
        return false;
    const auto &hints = *QGuiApplication::styleHints();
    const auto place = finger->globalPressPosition();
    // What a resting finger has opened may be tapped at once.
    const bool isTap =
        isNear(finger->globalPosition(), place) && finger->timeHeld() * 1000 < hints.mousePressAndHoldInterval();
    const bool isSecond = isTap && first_ && isNear(place, first_->place)
        && finger->pressTimestamp() - first_->end < quint64(hints.mouseDoubleClickInterval());
    if (isSecond) {
        QTouchEvent cancelled(QEvent::TouchCancel, touch.pointingDevice());
        QCoreApplication::sendEvent(object, &cancelled);
    }
    first_ = isTap && !isSecond ? std::optional(Tap{finger->timestamp(), place}) : std::nullopt;
    QCoreApplication::postEvent(object, new QEvent(QEvent::Leave));
    return false;
}
