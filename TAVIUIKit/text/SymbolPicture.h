#pragma once

#include <QColor>
#include <QImage>
#include <QQuickImageProvider>

/// Draws the symbols that `symbols.txt` names. The tray icon and notifications take pictures from here;
/// screens use the component `Symbol`, which asks for "image://symbol/NAME?COLOUR" or "…?COLOUR&PLATE".
class SymbolPicture : public QQuickImageProvider {
public:
    SymbolPicture() : QQuickImageProvider(Image) {}

    /// A symbol in one colour, or with its inner mark (the cross in a disc) in `color` and the rest in `plate`.
    /// Empty when there is no such symbol.
    static QImage draw(const QString &name, int size, const QColor &color, const QColor &plate = {});

    QImage requestImage(const QString &id, QSize *size, const QSize &requestedSize) override;
};
