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
    /// Of the placeholder; a site always gets the same.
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
    /// For each showing.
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
