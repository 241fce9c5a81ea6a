#include "TAVIUIKit/surfaces/MeteorShowerView.h"

#include "Platform/time/Clock.h"
#include "TAVIUIKit/theme/Motion.h"

#include <QQuickWindow>

MeteorShowerView::MeteorShowerView(QQuickItem *parent) : QQuickPaintedItem(parent), motion_(new Motion(this))
{
    connect(motion_, &Motion::changed, this, &MeteorShowerView::followFrames);
}

void MeteorShowerView::followFrames()
{
    disconnect(frames_);
    if (!motion_->isAllowed())
        return;
    frames_ = connect(window(), &QQuickWindow::afterAnimating, this, &MeteorShowerView::step);
    update();
}

void MeteorShowerView::step()
{
    engine_.step(Clock::shared().uptime().count(), size());
    update();
}
