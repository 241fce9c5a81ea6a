#include "TAVIUIKit/surfaces/ShadowPicture.h"

#include <QPainter>

namespace {

/// The rows of a picture blurred, and written as columns: called twice, it blurs both ways.
QImage blurredAndTurned(const QImage &picture, int blur)
{
    std::vector<float> weights;
    for (int i = -blur; i <= blur; ++i)
        weights.push_back(std::exp(-3.f * i * i / (blur * blur)));
    const float sum = std::accumulate(weights.begin(), weights.end(), 0.f);

    QImage result(picture.height(), picture.width(), QImage::Format_Alpha8);
    for (int y = 0; y < picture.height(); ++y) {
        const uchar *row = picture.constScanLine(y);
        for (int x = 0; x < picture.width(); ++x) {
            float value = 0;
            for (int i = std::max(-blur, -x); i <= std::min(blur, picture.width() - 1 - x); ++i)
                value += weights[i + blur] * row[x + i];
            result.scanLine(x)[y] = uchar(value / sum + 0.5f);
        }
    }
    return result;
}

} // namespace

QImage ShadowPicture::requestImage(const QString &id, QSize *size, const QSize &)
{
    const int radius = id.section(',', 0, 0).toInt();
    const int blur = std::max(id.section(',', 1).toInt(), 1);
    const int side = 2 * (radius + 2 * blur) + 1;
    QImage shape(side, side, QImage::Format_Alpha8);
    shape.fill(0);
    QPainter painter(&shape);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::black);
    painter.drawRoundedRect(shape.rect().adjusted(blur, blur, -blur, -blur), radius, radius);
    painter.end();
    *size = shape.size();
    return blurredAndTurned(blurredAndTurned(shape, blur), blur).convertToFormat(QImage::Format_ARGB32_Premultiplied);
}
