#pragma once

#include "TAVIUIKit/surfaces/MeteorEngine.h"

#include <QQuickPaintedItem>

class Motion;

/// Draws a MeteorEngine's meteors, and moves them one step each frame. Clicks pass through.
class MeteorShowerView : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT

public:
    explicit MeteorShowerView(QQuickItem *parent = nullptr);
    void paint(QPainter *painter) override { engine_.draw(*painter); }

private:
    void followFrames();
    void step();

    Motion *motion_;
    MeteorEngine engine_;
    QMetaObject::Connection frames_;
};
