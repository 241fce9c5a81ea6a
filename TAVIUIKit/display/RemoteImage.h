#pragma once

#include "Platform/tasks/TaskOwner.h"

#include <QImage>
#include <QQuickPaintedItem>

/// A picture from the web that fills its place, cropped. Only http and https addresses with a host are asked,
/// and only formats of plain pixels are read. Show something else while it isn't `ready`.
class RemoteImage : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString address READ address WRITE setAddress NOTIFY changed)
    Q_PROPERTY(bool ready READ isReady NOTIFY changed)
    Q_PROPERTY(double radius MEMBER radius_ NOTIFY changed)

public:
    using QQuickPaintedItem::QQuickPaintedItem;
    void paint(QPainter *painter) override;

    QString address() const { return address_; }
    void setAddress(const QString &address);
    bool isReady() const { return !picture_.isNull(); }
    bool isLoading() const { return loading_.isRunning(); }

Q_SIGNALS:
    void changed();

private:
    Task<> load();
    void show(QImage picture);

    QString address_;
    QImage picture_;
    double radius_ = 0;
    Task<> loading_;
    TaskOwner tasks_;
};
