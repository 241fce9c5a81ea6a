#include "TAVIUIKit/text/SymbolPicture.h"

#include "Platform/files/Files.h"

#include <QPainter>
#include <QSvgRenderer>

namespace {

void paint(QImage &picture, QByteArray drawing, const QColor &color)
{
    // Opaque first, since a shape and its stroke overlap.
    QImage layer(picture.size(), picture.format());
    layer.fill(Qt::transparent);
    QPainter painter(&layer);
    QSvgRenderer(drawing.replace("currentColor", color.name().toLatin1())).render(&painter);
    painter.end();
    painter.begin(&picture);
    painter.setOpacity(color.alphaF());
    painter.drawImage(0, 0, layer);
}

/// The lines of the icon set are thinner than the letters beside them.
QByteArray thickened(QByteArray drawing)
{
    if (drawing.contains(R"(class="bi )") && !drawing.contains("-fill"))
        drawing.replace(
            R"(viewBox="0 0 16 16")",
            R"(viewBox="-.25 -.25 16.5 16.5" stroke="currentColor" stroke-width=".5" stroke-linejoin="round")");
    return drawing;
}

/// What is cut out of a filled shape: all of its path but the outline, which comes first.
QByteArray innerMark(const QByteArray &drawing)
{
    static const QRegularExpression outline(R"re(( d="M[\d.]+ ?[\d.]+)[^"Mm]*([Mm]))re");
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
    if (plate.isValid()) {
        paint(picture, *drawing, plate);
        paint(picture, innerMark(*drawing), color);
    } else {
        paint(picture, thickened(*drawing), color);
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
