#include "Platform/desktop/ScreenScale.h"

#include "Platform/time/Clock.h"

#include <QGuiApplication>
#include <QQuickWindow>
#include <QScreen>

void whenScaleChanges(QQuickWindow &window, const std::function<void()> &follow)
{
    // It goes with the window, which alone keeps it.
    struct Change {
        bool isNew = false;
        Timer next;
    };
    const auto change = std::make_shared<Change>();
    const auto shrink = [&window, follow, &change = *change] {
        if (window.isVisible()) {
            // It follows when it is an ordinary one again.
            if (window.windowStates() != Qt::WindowNoState)
                return;
            // Neither Qt nor Plasma gives the window other pixels for the size that it has, or has had, in the new
            // scale.
            window.setMinimumSize({});
            window.resize(window.size() - QSize(1, 1));
        }
        change.isNew = false;
        change.next = Clock::shared().after(0.3s, follow);
    };
    const auto settle = [change, shrink] {
        if (change->isNew)
            change->next = Clock::shared().after(1s, shrink);
    };
    const auto watch = [&window, change, settle](const QScreen *screen) {
        QObject::connect(screen, &QScreen::logicalDotsPerInchChanged, &window, [change, settle] {
            change->isNew = true;
            settle();
        });
    };
    std::ranges::for_each(QGuiApplication::screens(), watch);
    QObject::connect(qApp, &QGuiApplication::screenAdded, &window, watch);
    QObject::connect(&window, &QWindow::windowStateChanged, &window, settle);
}
