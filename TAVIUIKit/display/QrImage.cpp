#include "TAVIUIKit/display/QrImage.h"

#include <QPainter>
#include <QQuickWindow>

#include <qrencode.h>

QImage QrImage::encode(const QString &content)
{
    const auto bytes = content.toUtf8();
    const std::unique_ptr<QRcode, decltype(&QRcode_free)> code(
        QRcode_encodeData(int(bytes.size()), reinterpret_cast<const uchar *>(bytes.constData()), 0, QR_ECLEVEL_M),
        QRcode_free);
    if (!code)
        return {};
    constexpr int margin = 2;
    QImage image(code->width + 2 * margin, code->width + 2 * margin, QImage::Format_RGB32);
    image.fill(Qt::white);
    for (int y = 0; y < code->width; ++y)
        for (int x = 0; x < code->width; ++x)
            if (code->data[y * code->width + x] & 1)
                image.setPixel(x + margin, y + margin, qRgb(0, 0, 0));
    return image;
}

void QrImage::setContent(const QString &content)
{
    if (std::exchange(content_, content) == content)
        return;
    code_ = encode(content);
    update();
    Q_EMIT changed();
}

void QrImage::paint(QPainter *painter)
{
    const double side = std::min(width(), height());
    QRectF square(0, 0, side, side);
    square.moveCenter(boundingRect().center());
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(Qt::NoPen);
    painter->setBrush(isValid() ? QColor(Qt::white) : QColor(128, 128, 128, 51));
    painter->drawRoundedRect(square, side / 20, side / 20);
    if (!isValid())
        return;
    // Whole pixels for every module, so that all are of one size.
    const double ratio = window()->effectiveDevicePixelRatio();
    const double module = std::max(std::floor(side * ratio / code_.width()), 1.0) / ratio;
    QRectF sharp(0, 0, module * code_.width(), module * code_.width());
    sharp.moveTopLeft(((square.center() - sharp.center()) * ratio).toPoint() / ratio);
    painter->drawImage(sharp, code_);
}
