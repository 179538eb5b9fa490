#pragma once

#include "monkey/LossDetector.h"

namespace monkey {

// Looks for bugs after each action of the monkey: errors in the log, ignored touches, and lost possessions (see LossDetector).
// Reports a bug by throwing a FoundBug.
class BugDetector {
public:
    BugDetector(Environment& habitat, const rt::Value& memory)
        : environment_(habitat), memory_(memory), lossDetector_(habitat, memory) {}

    void countLevelStarts() { lossDetector_.countLevelStarts(); } // must be called in each frame
    void checkForBugs(double now); // `now`: seconds that the game has spent in the foreground in this run
    void readLog();
    // Must be called at the end of a run. Updates the record `memory` that was passed to the constructor. Pass the same record to
    // the constructor in the next run.
    void finishRun() { lossDetector_.finishRun(); }

    // Returns true if the game seems to hang. The monkey must then only touch the screen, because a key press or restart could
    // hide the bug.
    bool suspectsHang() const;

private:
    void checkReactions();
    bool isWaitingForPlayer() const;

    const Environment& environment_;
    rt::Value memory_;
    LossDetector lossDetector_;
    std::streamoff logPosition_ = 0;
    std::string lastScreenText_;
    double now_ = 0, lastReadyTime_ = 0, lastChangeTime_ = 0;
};

inline void incrementCount(rt::Value tally, std::string_view what) { tally.set(what, tally[what].integer() + 1); }

} // namespace monkey
