#pragma once

#include "Platform/time/Clock.h"

#include <QQuickView>

/// The frameless panel that a click on the tray icon opens beside it. It goes away when the person turns
/// to something else, or presses Escape, but not for a sheet of its own.
class PanelWindow : public QQuickView {
    Q_OBJECT
    /// The transparent edge around the content, for its shadow and round corners. None where the desktop can't show it.
    Q_PROPERTY(int inset MEMBER inset_ NOTIFY insetChanged)

public:
    /// `size` is that of its content.
    PanelWindow(QQmlEngine &engine, QSize size);

    /// Opens or closes the panel. Many desktops don't tell where the icon stands.
    void toggle(const QRect &icon);

    /// Where a panel of this size stands, next to `anchor` and inside the screen's free area.
    static QRect place(QSize size, QPoint anchor, const QRect &free);

Q_SIGNALS:
    void insetChanged();

protected:
    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void exposeEvent(QExposeEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    void focusMoved(const QWindow *window);
    void setInset(int inset);
    void takeSize();

    const QSize size_;
    int inset_ = 0;
    /// What the screen has for it, since it opened.
    QRect room_;
    /// Until it stands there.
    std::optional<QRect> place_;
    bool hadFocus_ = false;
    /// The sheet that had the keyboard last, unless the panel itself had it.
    std::optional<QPointer<const QWindow>> sheet_;
    Seconds closedAt_{};
    Timer leaving_;
};
