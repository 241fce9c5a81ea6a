#pragma once

#include <csignal>
#include <sys/resource.h>

/// While this lives, files can be made but every write to one fails, as on a full disk. That holds for the test's own
/// process or another one, and for the children that it starts meanwhile; it must have been started with SIGXFSZ
/// ignored, as all are that a test starts.
class FullDisk {
public:
    explicit FullDisk(qint64 process = 0) : process_(pid_t(process))
    {
        prlimit(process_, RLIMIT_FSIZE, nullptr, &before_);
        const rlimit nothing{0, before_.rlim_max};
        prlimit(process_, RLIMIT_FSIZE, &nothing, nullptr);
    }
    FullDisk(const FullDisk &) = delete;
    ~FullDisk() { prlimit(process_, RLIMIT_FSIZE, &before_, nullptr); }

private:
    static inline const auto ignoredFromTheStart_ = std::signal(SIGXFSZ, SIG_IGN);

    pid_t process_;
    rlimit before_{};
};
