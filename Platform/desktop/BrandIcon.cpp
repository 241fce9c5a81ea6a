#include "Platform/desktop/BrandIcon.h"

#include <QApplication>
#include <QIcon>
#include <QPainter>
#include <QSvgRenderer>

void useBrandIcon()
{
    QSvgRenderer drawing(QString(":/icon.svg"));
    QIcon icon;
    // QIcon itself reads a drawing only by a plug-in that a plain Debian 13 lacks.
    for (const int size : {16, 32, 64, 128}) {
        QPixmap picture(size, size);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        drawing.render(&painter);
        painter.end();
        icon.addPixmap(picture);
    }
    QApplication::setWindowIcon(icon);
}
