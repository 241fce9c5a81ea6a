#pragma once

#include <QPoint>

/// Does for fingers what Qt does for a mouse. Of two quick taps the second presses nothing: it would go to what the
/// first has put under the finger, and Qt knows the second only where both go to one button. And what was touched
/// counts as hovered no longer than the finger stays.
class Fingers : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    struct Tap {
        quint64 end;
        QPointF place;
    };
    /// The last one, unless it was the second of two.
    std::optional<Tap> first_;
};
