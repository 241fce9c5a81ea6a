#include "TAVIONE/protection/ProtectionGlyph.h"

#include <QPainter>
#include <QPainterPath>

ProtectionGlyph::ProtectionGlyph(QQuickItem *parent) : QQuickPaintedItem(parent)
{
    setImplicitSize(28, 28);
    setAntialiasing(true);
    connect(this, &ProtectionGlyph::changed, this, [this] { update(); });
}

void ProtectionGlyph::paint(QPainter *painter)
{
    painter->scale(width() / 24, height() / 24);
    QPainterPath shield({12, 2});
    shield.lineTo(4, 5);
    shield.lineTo(4, 11);
    shield.cubicTo(4, 16, 7.4, 20.4, 12, 22);
    shield.cubicTo(16.6, 20.4, 20, 16, 20, 11);
    shield.lineTo(20, 5);
    shield.closeSubpath();

    if (kind_ == Outline) {
        painter->strokePath(shield, QPen(color_, 2, Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin));
        return;
    }
    painter->fillPath(shield, color_);
    if (kind_ == Check) {
        painter->setPen(QPen(cut_, 2.2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter->drawPolyline(QPolygonF({{8.5, 12}, {11, 14.5}, {15.8, 9.5}}));
    } else {
        painter->setPen(QPen(cut_, 2.4, Qt::SolidLine, Qt::RoundCap));
        painter->drawLine(QPointF(12, 7.5), QPointF(12, 13));
        painter->setPen(Qt::NoPen);
        painter->setBrush(cut_);
        painter->drawEllipse(QRectF(10.6, 14.9, 2.8, 2.8));
    }
}
