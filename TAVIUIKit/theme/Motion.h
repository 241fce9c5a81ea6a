#pragma once

#include "Platform/values/Observation.h"

#include <QtQml/qqml.h>

class QQuickItem;
class QWindow;

/// When an item may move without end: only while somebody can see it, and doesn't want stillness.
///
///     NumberAnimation on x { running: Motion.allowed; loops: Animation.Infinite }
///
/// What would mislead if it stood still, such as a spinner, goes by `Motion.onScreen` alone.
class Motion : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("attached only")
    QML_ATTACHED(Motion)
    Q_PROPERTY(bool allowed READ isAllowed NOTIFY changed)
    Q_PROPERTY(bool onScreen READ isOnScreen NOTIFY changed)

public:
    static Motion *qmlAttachedProperties(QObject *object) { return new Motion(object); }
    explicit Motion(QObject *object);

    bool isAllowed() const;
    bool isOnScreen() const { return onScreen_; }

Q_SIGNALS:
    void changed();

private:
    void followWindow(QWindow *window);
    void look();

    QQuickItem *item_;
    QPointer<QWindow> window_;
    Observation stillness_;
    bool onScreen_ = false;
};
