#include "TAVICore/content/HomeContent.h"

#include "Platform/json/Json.h"

JSON_FIELDS(MobileTileImage, imageUrl, aspectRatio)
JSON_FIELDS(MobileCardCTA, label, action, value)
JSON_FIELDS(MobileRailAction, type, value, mirror)
JSON_FIELDS(MobileRailTile, id, imageUrl, aspectRatio, action, showWhen)

void MobileCard::fields(JsonFields &json)
{
    json(NAMED(id, order, title, body, imageUrl, cta));
    json.lenient(NAMED(tile));
}

void MobileCardCarousels::fields(JsonFields &json)
{
    json.lenient("under_button, above_map", underButton, aboveMap);
}

void MobileCarouselTiles::fields(JsonFields &json)
{
    json.lenient(NAMED(aspectRatio));
    json.lenientEntries(NAMED(builtin));
}

void MobileRails::fields(JsonFields &json)
{
    json.lenientEntries("configs_1, configs_2, speed", configs1, configs2, speed);
}

void MobileCardsResponse::fields(JsonFields &json)
{
    json(NAMED(carousels));
    json.lenient(NAMED(tiles, rails));
}

std::optional<TilePicture> MobileTileImage::resolved(const std::optional<double> &fallbackRatio) const
{
    const QUrl address(imageUrl);
    const double ratio = aspectRatio.value_or(fallbackRatio.value_or(0));
    if (address.scheme() != "https" || address.host().isEmpty() || !(ratio > 0.3 && ratio < 5))
        return std::nullopt;
    return TilePicture{address, ratio};
}

std::optional<TilePicture> MobileCarouselTiles::image(const QString &key) const
{
    return builtin.value(key).resolved(aspectRatio);
}

std::optional<TilePicture> MobileRailTile::image(const std::optional<double> &fallbackRatio) const
{
    return MobileTileImage{imageUrl, aspectRatio}.resolved(fallbackRatio);
}
