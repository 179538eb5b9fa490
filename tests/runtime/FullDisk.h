#pragma once

#include <csignal>
#include <sys/resource.h>

// Simulates a full disk. While this object exists, the process cannot make any file longer than `longestFile` bytes.
class FullDisk {
public:
    explicit FullDisk(rlim_t longestFile = 0) {
        getrlimit(RLIMIT_FSIZE, &previousLimit_);
        const rlimit full{longestFile, previousLimit_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &previousLimit_);
        std::signal(SIGXFSZ, previousHandler_);
    }
    FullDisk(const FullDisk&) = delete;

private:
    const decltype(SIG_IGN) previousHandler_ = std::signal(SIGXFSZ, SIG_IGN);
    rlimit previousLimit_{};
};
