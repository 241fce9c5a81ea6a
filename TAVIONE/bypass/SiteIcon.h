#pragma once

#include "TAVIONE/bypass/SiteIconStore.h"

#include <QQuickPaintedItem>

/// Asks for the icon of a source, draws it once it is there, and tells SiteIconView what to show until then.
class SiteIcon : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(SiteIconSource source MEMBER source_ WRITE setSource NOTIFY changed)
    Q_PROPERTY(double radius MEMBER radius_ NOTIFY changed)
    Q_PROPERTY(Look look READ look NOTIFY changed)
    /// The placeholder's letter and colour, which are always the same for a site.
    Q_PROPERTY(QString initial READ initial NOTIFY changed)
    Q_PROPERTY(QColor tint READ tint NOTIFY changed)

public:
    enum Look { Globe, Initial, Loading, Picture };
    Q_ENUM(Look)

    SiteIcon();
    void paint(QPainter *painter) override;

    void setSource(const SiteIconSource &source);
    Look look() const;
    QString initial() const;
    QColor tint() const;
    /// Asks the store for the icon. Call it each time the item is shown.
    Q_INVOKABLE void request() const;

Q_SIGNALS:
    void changed();

private:
    QString name() const;
    void follow();

    SiteIconSource source_;
    SiteIconStore::State state_;
    double radius_ = 0;
};
