#pragma once

#include <QImage>

class QPainter;
class QQuickItem;

/// The one reader of pictures from outside. It knows only formats of plain pixels: others, such as SVG, can name
/// files and further addresses. Of an icon with several sizes it takes the widest. Null for all that it can't read,
/// or that is far larger than wanted. May be called from a worker.
QImage readRaster(QByteArray data, int largestSide);

/// Fills the item with the picture, cropped, and with round corners.
void paintRounded(QPainter &painter, const QQuickItem &item, const QImage &picture, double radius);
