#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <sys/types.h>

namespace monkey {

// All that the monkey does with one seed: runs of the game on one device, each in a process of its own. What one run leaves to
// the next lies in a folder, which stays when something was found.
class Career {
public:
    Career(int seed, double seconds, bool shots);
    ~Career();
    Career(const Career&) = delete;

    pid_t beginRun();
    bool endRun(int status); // of the process; true: another run follows

    int seed() const { return seed_; }
    const rt::Value& memory() const { return memory_; }
    const std::string& find() const { return find_; } // empty: all is well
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
