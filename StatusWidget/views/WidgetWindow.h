#pragma once

#include <QQuickView>

class QMenu;

/// The widget's window: without a frame, below the others, moved by dragging, and with a menu for its size. It
/// remembers size and place.
class WidgetWindow : public QQuickView {
    Q_OBJECT
public:
    enum Family { Small, Medium, Large };

    explicit WidgetWindow(QQmlEngine &engine);

    void setFamily(Family family);

Q_SIGNALS:
    /// The person wants no widget any more.
    void dismissed();

protected:
    bool event(QEvent *event) override;
    void exposeEvent(QExposeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    void takePlace();
    void showMenu(QPoint place);

    Family family_ = Medium;
    bool wasShown_ = false;
    /// Where the pointer took hold of the window.
    QPoint grip_;
    quint64 pressedAt_ = 0;
    bool isDragged_ = false;
    /// The touch that presses is none after all, such as the second tap of two.
    bool isCancelled_ = false;
};
