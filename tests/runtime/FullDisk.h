#pragma once

#include <csignal>
#include <sys/resource.h>

// While it lasts, a write that needs room just fails.
class FullDisk {
public:
    FullDisk() {
        getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit full{0, before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &before_);
        std::signal(SIGXFSZ, signal_);
    }
    FullDisk(const FullDisk&) = delete;

private:
    const decltype(SIG_IGN) signal_ = std::signal(SIGXFSZ, SIG_IGN);
    rlimit before_{};
};
