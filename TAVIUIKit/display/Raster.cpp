#include "TAVIUIKit/display/Raster.h"

#include <QBuffer>
#include <QImageReader>
#include <QPainter>
#include <QQuickWindow>

static int goToWidest(QImageReader &reader)
{
    constexpr int mostImages = 16;
    int chosen = 0;
    for (int i = 0, widest = 0; i < std::min(reader.imageCount(), mostImages) && reader.jumpToImage(i); ++i) {
        if (const int width = reader.size().width(); width > widest)
            std::tie(chosen, widest) = std::pair(i, width);
    }
    reader.jumpToImage(chosen);
    return chosen;
}

/// The bytes from one of an icon file's pictures on.
static QByteArray pictureIn(const QByteArray &icon, int number)
{
    constexpr int headerSize = 6, entrySize = 16, offsetAt = 12;
    const auto offset = icon.mid(headerSize + number * entrySize + offsetAt, 4).leftJustified(4, '\0');
    return icon.mid(qFromLittleEndian<quint32>(offset.constData()));
}

QImage readRaster(QByteArray data, int largestSide)
{
    QBuffer buffer(&data);
    buffer.open(QBuffer::ReadOnly);
    const auto format = QImageReader::imageFormat(&buffer);
    if (!QList<QByteArray>{"png", "jpeg", "webp", "gif", "ico"}.contains(format))
        return {};
    QImageReader reader(&buffer, format);
    reader.setAutoTransform(true);
    if (format == "ico") {
        // The size that an icon claims says nothing of the PNG that it wraps.
        if (const auto picture = pictureIn(data, goToWidest(reader)); picture.startsWith("\x89PNG"))
            return readRaster(picture, largestSide);
    }
    const auto size = reader.size();
    const int side = std::max(size.width(), size.height());
    // Qt's own limit goes by the scaled size, but a JPEG of 300 bytes takes gigabytes on its way there.
    if (side > std::min(16 * largestSide, 8192))
        return {};
    if (side > largestSide)
        reader.setScaledSize(size.scaled(largestSide, largestSide, Qt::KeepAspectRatio).expandedTo({1, 1}));
    return reader.read();
}

void paintRounded(QPainter &painter, const QQuickItem &item, const QImage &picture, double radius)
{
    if (picture.isNull())
        return;
    const double ratio = item.window()->effectiveDevicePixelRatio();
    auto fitted =
        picture.scaled((item.size() * ratio).toSize(), Qt::KeepAspectRatioByExpanding, Qt::SmoothTransformation);
    fitted.setDevicePixelRatio(ratio);
    const QSizeF beyond = fitted.deviceIndependentSize() - item.size();
    QBrush brush(fitted);
    brush.setTransform(QTransform::fromTranslate(-beyond.width() / 2, -beyond.height() / 2));
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(brush);
    painter.drawRoundedRect(item.boundingRect(), radius, radius);
}
