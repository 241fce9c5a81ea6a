#include "Platform/desktop/ScreenScale.h"

#include "Platform/desktop/X11.h"
#include "Platform/time/Clock.h"

#include <QGuiApplication>
#include <QQuickWindow>
#include <QScreen>

namespace {

struct Follower {
    QQuickWindow &window;
    const std::function<void()> follow;
    /// Plasma on Wayland often loses the size that it hears of first.
    int rounds = 0;
    Timer next;
    Timer arrival;
    /// For which the window has its frame.
    qreal scale = window.screen()->devicePixelRatio();

    void begin()
    {
        rounds = 2;
        wait();
    }
    void wait()
    {
        if (rounds > 0)
            next = Clock::shared().after(1s, [this] { shrink(); });
    }
    /// Qt and Plasma give the window other pixels only for another size, and Plasma only for another place too.
    void shrink()
    {
        if (window.isVisible()) {
            // It follows when it is an ordinary one again.
            if (window.windowStates() != Qt::WindowNoState)
                return;
            window.setMinimumSize({});
            window.setGeometry(window.geometry().adjusted(1, 1, 0, 0));
        }
        --rounds;
        next = Clock::shared().after(0.3s, [this] {
            window.setPosition(window.position() - QPoint(1, 1));
            follow();
            if (!rounds)
                renewFrame();
            wait();
        });
    }
    /// GNOME 48 leaves a window the frame of the old scale until it appears again.
    void renewFrame()
    {
        const qreal before = std::exchange(scale, window.screen()->devicePixelRatio());
        if (scale == before || !window.isVisible() || !X11::hasMutterFrame(window))
            return;
        const bool isActive = window.isActive();
        window.setProperty("_q_showWithoutActivating", !isActive);
        const auto workspace = X11::workspaceOf(window);
        window.hide();
        window.show();
        if (workspace)
            X11::moveTo(*workspace, window);
        // Of any other window that appears behind the person's, GNOME would tell them that it is ready.
        if (!isActive) {
            X11::setOffTaskbar(window, true);
            arrival = Clock::shared().after(2s, [this] { X11::setOffTaskbar(window, false); });
        }
    }
};

} // namespace

void whenScaleChanges(QQuickWindow &window, const std::function<void()> &follow)
{
    // It goes with the window, which alone keeps it.
    const std::shared_ptr<Follower> follower(new Follower{window, follow});
    const auto begin = [follower] { follower->begin(); };
    const auto watch = [&window, begin](const QScreen *screen) {
        QObject::connect(screen, &QScreen::logicalDotsPerInchChanged, &window, begin);
        // Qt 6.8 tells of a new scale only so, and Plasma 6 tells no running program on X11 of more.
        QObject::connect(screen, &QScreen::availableGeometryChanged, &window, begin);
    };
    std::ranges::for_each(QGuiApplication::screens(), watch);
    QObject::connect(qApp, &QGuiApplication::screenAdded, &window, watch);
    QObject::connect(qApp, &QGuiApplication::screenRemoved, &window, begin);
    QObject::connect(&window, &QWindow::windowStateChanged, &window, [follower] { follower->wait(); });
}
