#include "TAVIUIKit/display/RemoteImage.h"

#include "Platform/http/Session.h"
#include "Platform/http/WebAddress.h"
#include "Platform/tasks/Background.h"
#include "Platform/world/World.h"
#include "TAVIUIKit/display/Raster.h"

namespace {

constexpr int largestSide = 1024;

struct PictureSession : Session {
    PictureSession() : Session({.totalLimit = 60s}) {}
};

} // namespace

void RemoteImage::setAddress(const QString &address)
{
    if (std::exchange(address_, address) == address)
        return;
    loading_.cancel();
    show({});
    if (isWebAddress(address_))
        loading_ = tasks_.start(load());
}

Task<> RemoteImage::load()
{
    try {
        const auto response = co_await World::shared<PictureSession>().send({.url = address_});
        if (response.status == 200)
            show(co_await runInBackground([body = response.body] { return readRaster(body, largestSide); }));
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
    paintRounded(*painter, *this, picture_, radius_);
}
