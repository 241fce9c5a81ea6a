#include "Platform/desktop/ScreenScale.h"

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
            wait();
        });
    }
};

} // namespace

void whenScaleChanges(QQuickWindow &window, const std::function<void()> &follow)
{
    // It goes with the window, which alone keeps it.
    const std::shared_ptr<Follower> follower(new Follower{window, follow});
    const auto watch = [&window, follower](const QScreen *screen) {
        QObject::connect(screen, &QScreen::logicalDotsPerInchChanged, &window, [follower] { follower->begin(); });
    };
    std::ranges::for_each(QGuiApplication::screens(), watch);
    QObject::connect(qApp, &QGuiApplication::screenAdded, &window, watch);
    QObject::connect(&window, &QWindow::windowStateChanged, &window, [follower] { follower->wait(); });
}
