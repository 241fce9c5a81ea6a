#pragma once

#include "TAVICore/brand/BrandNames.h"

#include <QColor>
#include <QtQml/qqmlregistration.h>

/// The widget's colours and mark, which are the brand's and the same in every look. Pairs are the ends of a blend.
class WidgetPalette : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(bool isSecondBrand MEMBER isSecond CONSTANT)
    Q_PROPERTY(QString writtenName MEMBER writtenName CONSTANT)
    Q_PROPERTY(QColor muted MEMBER muted CONSTANT)
    Q_PROPERTY(QColor faint MEMBER faint CONSTANT)
    Q_PROPERTY(QColor plate MEMBER plate CONSTANT)
    Q_PROPERTY(QColor buttonInk MEMBER buttonInk CONSTANT)
    Q_PROPERTY(QList<QColor> background MEMBER background CONSTANT)
    Q_PROPERTY(QList<QColor> activeButton MEMBER activeButton CONSTANT)
    Q_PROPERTY(QList<QColor> idleButton MEMBER idleButton CONSTANT)

    template <class T> T pick(T main, T second) const { return isSecond ? second : main; }
    static QColor white(float opacity) { return QColor::fromRgbF(1, 1, 1, opacity); }

public:
    bool isSecond = isSecondBrand();
    /// Empty for the main brand, whose logo says it.
    QString writtenName = brandNameOr("");
    QColor accent{140, 235, 255};
    QColor connected = pick<QColor>({76, 217, 100}, {48, 209, 88});
    QColor connecting = pick(QColor::fromRgbF(0.98f, 0.58f, 0.1f), accent);
    QColor failed{255, 138, 128};
    QColor muted = white(pick(0.55f, 0.62f));
    QColor faint = white(0.3f);
    /// Below the status and the round button.
    QColor plate = pick<QColor>({56, 78, 64}, white(0.1f));
    QColor buttonInk = pick<QColor>(Qt::white, {10, 28, 56});
    QList<QColor> background = pick<QList<QColor>>({{45, 64, 52}, {45, 64, 52}}, {{18, 48, 90}, {10, 28, 56}});
    QList<QColor> activeButton = pick<QList<QColor>>({{76, 217, 100}, {56, 170, 80}}, {accent, {79, 184, 240}});
    QList<QColor> idleButton = pick<QList<QColor>>({{110, 130, 118}, {80, 100, 88}}, activeButton);
};
