#include "Platform/testing/OtherProcess.h"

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
    return id_ > 0 && waitpid(std::exchange(id_, 0), &status, 0) > 0 && status == 0;
}

void OtherProcess::kill()
{
    if (id_ > 0)
        ::kill(id_, SIGKILL);
    join();
}
