#include "Platform/testing/OtherProcess.h"

#include "Platform/files/Files.h"

#include <csignal>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

OtherProcess::OtherProcess(const std::function<void()> &work) : id_(fork())
{
    if (id_ == 0) {
        work();
        std::fflush(nullptr);
        _exit(testing::Test::HasFailure());
    }
}

bool OtherProcess::join()
{
    int status = 0;
    const auto id = std::exchange(id_, 0);
    // The end of any process interrupts the call, since Qt 6.8 listens for it.
    return id > 0 && TEMP_FAILURE_RETRY(waitpid(id, &status, 0)) > 0 && status == 0;
}

void OtherProcess::kill()
{
    if (id_ > 0)
        ::kill(id_, SIGKILL);
    join();
}

qint64 childOf(qint64 parent)
{
    if (parent <= 0)
        return 0;
    for (const auto &id : QDir("/proc").entryList({"[0-9]*"}, QDir::Dirs)) {
        // After the name in brackets come the state and the parent.
        const auto facts = Files::read("/proc/" + id + "/stat").value_or(QByteArray());
        if (facts.mid(facts.lastIndexOf(')')).split(' ').value(2).toLongLong() == parent)
            return id.toLongLong();
    }
    return 0;
}

void killProcess(qint64 id)
{
    // 0 would mean all of our own group.
    ASSERT_GT(id, 0);
    ::kill(pid_t(id), SIGKILL);
}
