#include "TAVIUIKit/text/SymbolPicture.h"

#include "Platform/files/Files.h"

#include <QPainter>
#include <QSvgRenderer>

namespace {

void paint(QPainter &painter, QByteArray drawing, const QColor &color)
{
    painter.setOpacity(color.alphaF());
    QSvgRenderer(drawing.replace("currentColor", color.name().toLatin1())).render(&painter);
}

/// What is cut out of a filled shape: all of its path but the outline, which comes first.
QByteArray innerMark(const QByteArray &drawing)
{
    static const QRegularExpression outline(R"re(( d="M[\d.]+ ?[\d.]+)[^"]*?z([Mm]))re");
    return QString::fromUtf8(drawing).replace(outline, R"(\1\2)").toUtf8();
}

} // namespace

QImage SymbolPicture::draw(const QString &name, int size, const QColor &color, const QColor &plate)
{
    const auto drawing = Files::read(":/symbols/" + name);
    if (!drawing)
        return {};
    QImage picture(size, size, QImage::Format_ARGB32_Premultiplied);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    if (plate.isValid()) {
        paint(painter, *drawing, plate);
        paint(painter, innerMark(*drawing), color);
    } else {
        paint(painter, *drawing, color);
    }
    return picture;
}

QImage SymbolPicture::requestImage(const QString &id, QSize *size, const QSize &requestedSize)
{
    const auto parts = id.split('?');
    const auto colors = parts.value(1).split('&');
    const auto picture = draw(parts[0], std::max(requestedSize.width(), 1), QColor('#' + colors[0]),
                              QColor(colors.value(1).prepend('#')));
    if (picture.isNull())
        qWarning("no symbol \"%s\" in symbols.txt", qPrintable(parts[0]));
    *size = picture.size();
    return picture;
}
