#pragma once

#include <QColor>
#include <QtQml/qqmlregistration.h>

struct LifecycleSection;

/// A section of a lifecycle screen as it is drawn: its texts filled in, and every gap or fault of its style mended.
/// Sizes are those before the screen's scale.
struct LifecycleRow {
    Q_GADGET
    QML_VALUE_TYPE(lifecycleRow)
    Q_PROPERTY(QString text MEMBER text CONSTANT)
    Q_PROPERTY(QColor color MEMBER color CONSTANT)
    Q_PROPERTY(int fontSize MEMBER fontSize CONSTANT)
    Q_PROPERTY(int fontWeight MEMBER fontWeight CONSTANT)
    Q_PROPERTY(int align MEMBER align CONSTANT)
    Q_PROPERTY(int offset MEMBER offset CONSTANT)
    Q_PROPERTY(QString flipText MEMBER flipText CONSTANT)
    Q_PROPERTY(QColor flipColor MEMBER flipColor CONSTANT)
    Q_PROPERTY(int flipIntervalMs MEMBER flipIntervalMs CONSTANT)
    Q_PROPERTY(bool isSubtitle MEMBER isSubtitle CONSTANT)
    Q_PROPERTY(bool isWarning MEMBER isWarning CONSTANT)
    Q_PROPERTY(bool isClock MEMBER isClock CONSTANT)
    Q_PROPERTY(QColor symbolColor MEMBER symbolColor CONSTANT)
    Q_PROPERTY(int clockSize MEMBER clockSize CONSTANT)
    Q_PROPERTY(bool hasPlate MEMBER hasPlate CONSTANT)
    Q_PROPERTY(bool hasBox MEMBER hasBox CONSTANT)
    Q_PROPERTY(QColor fill MEMBER fill CONSTANT)
    Q_PROPERTY(QColor border MEMBER border CONSTANT)
    Q_PROPERTY(bool isButton MEMBER isButton CONSTANT)
    Q_PROPERTY(bool isPrimary MEMBER isPrimary CONSTANT)
    Q_PROPERTY(QString action MEMBER action CONSTANT)
    Q_PROPERTY(int gap MEMBER gap CONSTANT)
    Q_PROPERTY(bool gapGrows MEMBER gapGrows CONSTANT)

public:
    static LifecycleRow of(const LifecycleSection &section, const QMap<QString, QString> &params);

    QString text;
    QColor color;
    int fontSize = 0;
    int fontWeight = QFont::Normal;
    int align = Qt::AlignHCenter;
    /// How far the row is drawn below its place in the layout.
    int offset = 0;

    /// A second text that takes turns with `text`; empty when there is none.
    QString flipText;
    QColor flipColor;
    int flipIntervalMs = 3000;

    bool isSubtitle = false;
    bool isWarning = false;
    bool isClock = false;
    QColor symbolColor;
    int clockSize = 0;

    /// Whether the row lies on the neutral plate, or in a box coloured by `fill` and `border`.
    bool hasPlate = false;
    bool hasBox = false;
    QColor fill = Qt::transparent;
    QColor border = Qt::transparent;

    bool isButton = false;
    bool isPrimary = false;
    /// The button's action, as the service writes it.
    QString action;

    /// The gap to the next row. Gaps that grow share the height that the screen has to spare.
    int gap = 0;
    bool gapGrows = false;
};
