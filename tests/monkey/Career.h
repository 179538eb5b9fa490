#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <sys/types.h>

namespace monkey {

// Plays the game with one seed: several runs on the same device, each in its own process. A folder passes data from run to
// run. It is kept if a bug was found.
class Career {
public:
    Career(int seed, double seconds, bool shots);
    ~Career();
    Career(const Career&) = delete;

    pid_t beginRun();
    bool endRun(int status); // takes the exit status of the process; true if another run follows

    int seed() const { return seed_; }
    const rt::Value& memory() const { return memory_; }
    const std::string& find() const { return find_; } // the bug that was found; empty: none
    std::string lastDeeds() const;
    const std::string& folder() const { return folder_; }

private:
    [[noreturn]] void run();

    const int seed_;
    const double seconds_;
    const bool shots_;
    const std::string folder_;
    int portHolder_ = -1;
    rt::Value memory_;
    std::string find_;
};

} // namespace monkey
