#include "Platform/desktop/ScreenScale.h"

#include "Platform/time/Clock.h"

#include <QGuiApplication>
#include <QQuickWindow>
#include <QScreen>

void whenScaleChanges(QQuickWindow &window, const std::function<void()> &follow)
{
    // It goes with the window, which alone keeps it.
    const auto step = std::make_shared<Timer>();
    const auto shrink = [&window, follow, &next = *step] {
        // Neither Qt nor Plasma gives the window other pixels for the size that it has, or has had, in the new scale.
        if (window.isVisible() && window.windowStates() == Qt::WindowNoState) {
            window.setMinimumSize({});
            window.resize(window.size() - QSize(1, 1));
        }
        next = Clock::shared().after(0.3s, follow);
    };
    const auto settle = [step, shrink] { *step = Clock::shared().after(1s, shrink); };
    const auto watch = [&window, settle](const QScreen *screen) {
        QObject::connect(screen, &QScreen::logicalDotsPerInchChanged, &window, settle);
    };
    std::ranges::for_each(QGuiApplication::screens(), watch);
    QObject::connect(qApp, &QGuiApplication::screenAdded, &window, watch);
}
