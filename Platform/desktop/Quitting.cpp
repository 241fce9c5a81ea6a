#include "Platform/desktop/Quitting.h"

#include "Platform/world/World.h"

#include <QGuiApplication>

Quitting &Quitting::shared()
{
    return World::shared<Quitting>();
}

Quitting::Quitting()
    : signals_([this] {
          noteSessionEnd();
          request();
      })
{
    qApp->installEventFilter(this);
    connect(qApp, &QGuiApplication::commitDataRequest, this, &Quitting::noteSessionEnd);
}

bool Quitting::eventFilter(QObject *object, QEvent *event)
{
    if (object != qApp || event->type() != QEvent::Quit)
        return false;
    request();
    return true;
}

void Quitting::request()
{
    tasks_.start([this]() -> Task<> {
        if (!decision || co_await decision())
            Q_EMIT decided();
        else
            Q_EMIT declined();
    });
}

void Quitting::noteSessionEnd()
{
    sessionEnding_ = true;
    sessionGoesOn_ = Clock::shared().after(30s, [this] { sessionEnding_ = false; });
}
