#pragma once

#include <QQuickPaintedItem>
#include <QSvgRenderer>

/// A drawing (SVG) among the program's own files. `Image` shows one only by a plug-in that a plain Debian 13 lacks.
class Drawing : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString file MEMBER file_ WRITE setFile)

public:
    using QQuickPaintedItem::QQuickPaintedItem;
    void paint(QPainter *painter) override { drawing_.render(painter, boundingRect()); }
    void setFile(const QString &file);

private:
    QString file_;
    QSvgRenderer drawing_;
};
