#pragma once

#include <QQuickImageProvider>

/// Draws the shadows of rounded rectangles, also where there is no graphics card. The component `Shadow`
/// asks for "image://shadow/RADIUS,BLUR".
class ShadowPicture : public QQuickImageProvider {
public:
    ShadowPicture() : QQuickImageProvider(Image) {}

    QImage requestImage(const QString &id, QSize *size, const QSize &requestedSize) override;
};
