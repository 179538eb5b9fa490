#pragma once

#include "runtime/data/Value.h"

#include <string>
#include <sys/types.h>

namespace monkey {

// Plays the game with one seed, in several runs on the same simulated device. Each run is a process that gets its data from
// `folder`.
class Session {
public:
    Session(int seed, double seconds, bool shots);
    ~Session(); // deletes `folder`, unless a bug was found or `shots` is true
    Session(const Session&) = delete;

    pid_t beginRun();
    bool endRun(int status); // `status` is the exit status of the run's process; returns true if another run must follow

    int seed() const { return seed_; }
    const rt::Value& memory() const { return memory_; }
    const std::string& bugText() const { return bugText_; } // empty: no bug was found
    std::string lastActions() const;
    const std::string& folder() const { return folder_; }

private:
    [[noreturn]] void run();

    const int seed_;
    const double totalSeconds_;
    const bool savesScreenshots_;
    const std::string folder_;
    int portSocket_ = -1;
    rt::Value memory_;
    std::string bugText_;
};

} // namespace monkey
