#include "StatusWidget/views/Drawing.h"

void Drawing::setFile(const QString &file)
{
    file_ = file;
    drawing_.load(file);
    const QSizeF size = drawing_.viewBoxF().size();
    setImplicitSize(size.width(), size.height());
    update();
}
