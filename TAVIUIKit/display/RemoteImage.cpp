#include "TAVIUIKit/display/RemoteImage.h"

#include "Platform/http/Session.h"
#include "Platform/tasks/Background.h"
#include "Platform/world/World.h"

#include <QBuffer>
#include <QImageReader>
#include <QPainter>
#include <QQuickWindow>

namespace {

struct PictureSession : Session {
    PictureSession() : Session({.totalLimit = 60s}) {}
};

bool isOnTheWeb(const QString &address)
{
    const QUrl url(address);
    return (url.scheme() == "https" || url.scheme() == "http") && !url.host().isEmpty();
}

/// Other formats, such as SVG, can name files and further addresses.
QImage readPixels(QByteArray data)
{
    constexpr int largestSide = 1024;
    QBuffer buffer(&data);
    buffer.open(QBuffer::ReadOnly);
    const auto format = QImageReader::imageFormat(&buffer);
    if (!QList<QByteArray>{"png", "jpeg", "webp", "gif"}.contains(format))
        return {};
    QImageReader reader(&buffer, format);
    reader.setAutoTransform(true);
    if (const auto size = reader.size(); std::max(size.width(), size.height()) > largestSide)
        reader.setScaledSize(size.scaled(largestSide, largestSide, Qt::KeepAspectRatio));
    return reader.read();
}

} // namespace

void RemoteImage::setAddress(const QString &address)
{
    if (std::exchange(address_, address) == address)
        return;
    loading_.cancel();
    show({});
    if (isOnTheWeb(address_))
        loading_ = tasks_.start(load());
}

Task<> RemoteImage::load()
{
    try {
        const auto response = co_await World::shared<PictureSession>().send({.url = address_});
        if (response.status == 200)
            show(co_await runInBackground([body = response.body] { return readPixels(body); }));
    } catch (const URLError &) {
        // What stands in for the picture stays.
    }
}

void RemoteImage::show(QImage picture)
{
    picture_ = std::move(picture);
    update();
    Q_EMIT changed();
}

void RemoteImage::paint(QPainter *painter)
{
    if (!isReady())
        return;
    const double ratio = window()->effectiveDevicePixelRatio();
    auto fitted = picture_.scaled((size() * ratio).toSize(), Qt::KeepAspectRatioByExpanding, Qt::SmoothTransformation);
    fitted.setDevicePixelRatio(ratio);
    const QSizeF beyond = fitted.deviceIndependentSize() - size();
    QBrush brush(fitted);
    brush.setTransform(QTransform::fromTranslate(-beyond.width() / 2, -beyond.height() / 2));
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(Qt::NoPen);
    painter->setBrush(brush);
    painter->drawRoundedRect(boundingRect(), radius_, radius_);
}
