#pragma once

#include "Platform/values/Observation.h"

#include <QtQml>

class QQuickItem;
class QWindow;

/// Whether an item may move without end: only while somebody can see it, and doesn't want stillness.
///
///     NumberAnimation on x { running: Motion.allowed; loops: Animation.Infinite }
class Motion : public QObject {
    Q_OBJECT
    QML_ATTACHED(Motion)
    Q_PROPERTY(bool allowed READ isAllowed NOTIFY changed)

public:
    static Motion *qmlAttachedProperties(QObject *object) { return new Motion(object); }
    explicit Motion(QObject *object);

    bool isAllowed() const { return allowed_; }

Q_SIGNALS:
    void changed();

private:
    void followWindow(QWindow *window);
    void decide();

    QQuickItem *item_;
    QPointer<QWindow> window_;
    Observation stillness_;
    bool allowed_ = false;
};
