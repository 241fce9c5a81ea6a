#include "TAVIUIKit/display/Raster.h"

#include <gtest/gtest.h>

#include <QBuffer>

static QByteArray iconOf16Around(int side)
{
    QImage picture(side, side, QImage::Format_Mono);
    picture.fill(0);
    QBuffer png;
    picture.save(&png, "png");
    return QByteArray::fromHex("0000 0100 0100  10 10 00 00 0100 2000 00010000 16000000") + png.data();
}

TEST(RasterTest, AnIconIsJudgedByThePictureThatItWraps)
{
    EXPECT_EQ(readRaster(iconOf16Around(16), 64).size(), QSize(16, 16));
    EXPECT_EQ(readRaster(iconOf16Around(256), 64).size(), QSize(64, 64));
    EXPECT_TRUE(readRaster(iconOf16Around(2000), 64).isNull());
}
