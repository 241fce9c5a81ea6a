#include "Platform/testing/OtherProcess.h"

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

OtherProcess::OtherProcess(const std::function<void()> &work) : id_(fork())
{
    if (id_ == 0) {
        work();
        _exit(0);
    }
}

void OtherProcess::join()
{
    if (id_ > 0)
        waitpid(std::exchange(id_, 0), nullptr, 0);
}

void OtherProcess::kill()
{
    if (id_ > 0)
        ::kill(id_, SIGKILL);
    join();
}
