#pragma once

#include <QUrl>

class JsonFields;

// What the service puts on the home screen. A part that can't be read costs only itself.

/// A picture that may be shown, and its width divided by its height.
struct TilePicture {
    QUrl address;
    double ratio = 1;
};

struct MobileTileImage {
    QString imageUrl;
    std::optional<double> aspectRatio;

    /// Nothing when the address is not https, or the ratio is unknown or odd.
    std::optional<TilePicture> resolved(const std::optional<double> &fallbackRatio) const;

    bool operator==(const MobileTileImage &) const = default;
    void fields(JsonFields &json);
};

struct MobileCardCTA {
    QString label;
    QString action;
    /// An address, link or identifier.
    QString value;

    bool operator==(const MobileCardCTA &) const = default;
    void fields(JsonFields &json);
};

struct MobileCard {
    qint64 id = 0;
    qint64 order = 0;
    QString title;
    QString body;
    std::optional<QString> imageUrl;
    std::optional<MobileCardCTA> cta;
    std::optional<MobileTileImage> tile;

    bool operator==(const MobileCard &) const = default;
    void fields(JsonFields &json);
};

struct MobileCardCarousels {
    QList<MobileCard> underButton;
    QList<MobileCard> aboveMap;

    bool operator==(const MobileCardCarousels &) const = default;
    void fields(JsonFields &json);
};

/// Pictures for the tiles that the application has by itself, by their keys.
struct MobileCarouselTiles {
    std::optional<double> aspectRatio;
    QMap<QString, MobileTileImage> builtin;

    std::optional<TilePicture> image(const QString &key) const;

    bool operator==(const MobileCarouselTiles &) const = default;
    void fields(JsonFields &json);
};

struct MobileRailAction {
    /// "app", "url", "telegram", "site" or "cabinet".
    QString type;
    QString value;
    std::optional<QString> mirror;

    bool operator==(const MobileRailAction &) const = default;
    void fields(JsonFields &json);
};

struct MobileRailTile {
    QString id;
    QString imageUrl;
    std::optional<double> aspectRatio;
    MobileRailAction action;
    /// A condition by name; without one the tile is always shown.
    std::optional<QString> showWhen;

    std::optional<TilePicture> image(const std::optional<double> &fallbackRatio) const;

    bool operator==(const MobileRailTile &) const = default;
    void fields(JsonFields &json);
};

struct MobileRails {
    QList<MobileRailTile> configs1;
    QList<MobileRailTile> configs2;
    QList<MobileRailTile> speed;

    bool operator==(const MobileRails &) const = default;
    void fields(JsonFields &json);
};

struct MobileCardsResponse {
    MobileCardCarousels carousels;
    std::optional<MobileCarouselTiles> tiles;
    std::optional<MobileRails> rails;

    bool operator==(const MobileCardsResponse &) const = default;
    void fields(JsonFields &json);
};
