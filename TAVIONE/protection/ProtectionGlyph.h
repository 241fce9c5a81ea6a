#pragma once

#include <QColor>
#include <QQuickPaintedItem>

/// A shield that says whether the protection works. The marks on a filled one are drawn in `cut`, the colour of
/// what lies below, so that they seem cut out.
class ProtectionGlyph : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Kind kind MEMBER kind_ NOTIFY changed)
    Q_PROPERTY(QColor color MEMBER color_ NOTIFY changed)
    Q_PROPERTY(QColor cut MEMBER cut_ NOTIFY changed)

public:
    enum Kind { Check, Outline, Alert };
    Q_ENUM(Kind)

    explicit ProtectionGlyph(QQuickItem *parent = nullptr);
    void paint(QPainter *painter) override;

Q_SIGNALS:
    void changed();

private:
    Kind kind_ = Check;
    QColor color_;
    QColor cut_;
};
