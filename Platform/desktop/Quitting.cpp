#include "Platform/desktop/Quitting.h"

#include "Platform/world/World.h"

#include <QGuiApplication>

#include <cstdlib>

static Quitting *living = nullptr;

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
    living = this;
    // Without their display, Qt and the libraries of X call exit().
    static const int registered [[maybe_unused]] = std::atexit([] {
        if (living)
            living->displayLost();
    });
    qApp->installEventFilter(this);
    connect(qApp, &QGuiApplication::commitDataRequest, this, &Quitting::noteSessionEnd);
}

Quitting::~Quitting()
{
    living = nullptr;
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
