#include "TAVIUIKit/buttons/Fingers.h"

#include <QGuiApplication>
#include <QStyleHints>
#include <QTouchEvent>

/// How far apart two taps may be, and how far a finger may slip in one.
constexpr int reach = 30;

bool Fingers::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::TouchBegin && !object->isWindowType()) {
        touched_ = object;
    } else if (event->type() == QEvent::TouchBegin) {
        const auto &touch = static_cast<QTouchEvent &>(*event);
        const auto place = touch.points().first().globalPosition();
        const auto interval = quint64(qApp->styleHints()->mouseDoubleClickInterval());
        isSecond_ = !isSecond_ && touch.timestamp() - time_ < interval && (place - place_).manhattanLength() < reach;
        time_ = touch.timestamp();
        place_ = place;
    } else if (event->type() == QEvent::TouchEnd && object->isWindowType()) {
        if (touched_)
            QCoreApplication::postEvent(touched_, new QHoverEvent(QEvent::HoverLeave, {-1, -1}, {-1, -1}, {-1, -1}));
        const auto &touch = static_cast<QTouchEvent &>(*event);
        const auto way = touch.points().first().globalPosition() - place_;
        if (isSecond_ && way.manhattanLength() < reach) {
            QTouchEvent cancelled(QEvent::TouchCancel, touch.pointingDevice());
            QCoreApplication::sendEvent(object, &cancelled);
            return true;
        }
    }
    return false;
}
