#include "Platform/tasks/Loop.h"

#include <deque>

namespace {

class Queue : public QObject {
public:
    Queue()
    {
        // Much of the background work only waits, for a person's password for one.
        QThreadPool::globalInstance()->setMaxThreadCount(std::max(8, QThread::idealThreadCount()));
    }

    static Queue &instance()
    {
        static Queue queue;
        return queue;
    }

    void add(std::function<void()> work)
    {
        waiting.push_back(std::move(work));
        if (!posted) {
            posted = true;
            QCoreApplication::postEvent(this, new QEvent(QEvent::User));
        }
    }

    bool event(QEvent *event) override
    {
        if (event->type() != QEvent::User)
            return QObject::event(event);
        posted = false;
        // A nested loop may work on the same queue meanwhile, hence the second condition.
        for (auto count = waiting.size(); count > 0 && !waiting.empty(); --count) {
            auto work = std::move(waiting.front());
            waiting.pop_front();
            if (!waiting.empty() && !posted) {
                posted = true;
                QCoreApplication::postEvent(this, new QEvent(QEvent::User));
            }
            work();
        }
        return true;
    }

    std::deque<std::function<void()>> waiting;
    bool posted = false;
    int background = 0;
};

} // namespace

void Loop::later(std::function<void()> work)
{
    Queue::instance().add(std::move(work));
}

bool Loop::isBusy()
{
    return !Queue::instance().waiting.empty() || Queue::instance().background > 0;
}

void Loop::backgroundBegan()
{
    ++Queue::instance().background;
}

void Loop::backgroundEnded(std::function<void()> end)
{
    QMetaObject::invokeMethod(
        &Queue::instance(),
        [end = std::move(end)] {
            --Queue::instance().background;
            end();
        },
        Qt::QueuedConnection);
}
