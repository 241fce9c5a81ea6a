#pragma once

#include <QImage>
#include <QQuickPaintedItem>

/// A text as a QR code that stays sharp at every size. A text too long for one shows a pale square.
class QrImage : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString content READ content WRITE setContent NOTIFY changed)
    /// Whether there is a code to scan.
    Q_PROPERTY(bool valid READ isValid NOTIFY changed)

public:
    using QQuickPaintedItem::QQuickPaintedItem;
    void paint(QPainter *painter) override;

    QString content() const { return content_; }
    void setContent(const QString &content);
    bool isValid() const { return !code_.isNull(); }

    /// The code with its quiet margin, one pixel a module; null when the text does not fit.
    static QImage encode(const QString &content);

Q_SIGNALS:
    void changed();

private:
    QString content_;
    QImage code_;
};
