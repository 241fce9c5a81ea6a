#pragma once

#include "Platform/time/Clock.h"

#include <QQuickView>

/// How a window looks from outside.
struct WindowForm {
    QString title;
    /// Without a size the window takes that of its content.
    QSize size;
    QSize minimumSize;
    bool closable = true;
    /// Escape closes it, where nothing in the window takes that key.
    bool closesByEscape = false;
    bool minimizable = false;
    bool resizable = false;
    bool onAllWorkspaces = false;
    /// Under this name the person's place and size for it are remembered.
    QString frameName;
};

/// An ordinary window. It appears with present(): in the middle of the screen at first, and always inside its free
/// area. Its frame is dark or light as its colour is.
class DesktopWindow : public QQuickView {
    Q_OBJECT
public:
    DesktopWindow(QQmlEngine &engine, const WindowForm &form);
    ~DesktopWindow() override;

    /// Shows the window, or brings it to where the person is, and to the front.
    void present();
    /// On sway, where a question that blocks all other windows may be left on another workspace: brings it to where the
    /// person is. False without one.
    static bool bringQuestion();

Q_SIGNALS:
    /// The person closed the window. One that is not closable goes only with its owner.
    void closed();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void exposeEvent(QExposeEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void takePlace();
    void takeSize();
    void noteSize();
    void colorFrame();
    void stayInside();
    void rememberFrame();

    WindowForm form_;
    /// The person's, or else the window's own.
    QSize size_;
    /// How much of it the screen has had room for. Any other is the person's.
    QSize givenSize_;
    /// The size has changed in one step and kept its shape, which nobody does by hand: Plasma on Wayland scales windows
    /// without always telling the program of the new scale.
    bool isScaled_ = false;
    Timer atRest_;
    /// As it was when the window was last exposed.
    std::optional<QMargins> frame_;
};
