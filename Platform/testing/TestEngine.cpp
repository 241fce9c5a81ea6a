/*
 * Records each start and answers it through the listener, at once or when the test does.
 */
#include "Platform/testing/TestEngine.h"

#include "Platform/testing/TestWorld.h"
#include "Platform/tunnel/TunnelEngine.h"

TestEngine::TestEngine(TestWorld &world)
{
    world.provide(std::make_shared<TunnelEngine>(this));
}

void TestEngine::start(const QString &document, Listener &listener)
{
    this->listener = &listener;
    documents << document;
    profiles << listener.profileConfiguration();
    // Decided before takeFirst() below, which would empty a list of one failure and make the
    // failed start look running.
    isRunning = holdsStarts || failures.isEmpty();
    if (!holdsStarts)
        listener.started(isRunning ? std::nullopt : std::optional(failures.takeFirst()));
}

void TestEngine::stop()
{
    isRunning = false;
    listener->stopped();
}
