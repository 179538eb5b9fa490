#pragma once

#include "Aims.h"
#include "runtime/data/Value.h"

#include <array>

namespace levelbench {

// The statistics of many games of one level. Contains only plain numbers, because it lies in memory shared between processes.
struct Measure {
    bool done = false;
    int hangingSeed = 0;
    int limit = 0; // moves or seconds
    std::array<int, 3> scoreTargets{};
    double wins = 0, randomWins = 0;      // percent of the games
    double threeStars = 0;                // percent of the wins
    double stars = 0;                     // average stars of a win
    std::array<int, 3> neededQuartiles{}; // moves or seconds that the wins took
    double finale = 0;                    // average seconds from the last move of a win to its end
    double timesRealTime = 0;
};

struct Trial {
    int seeds = 200;
    // choose a limit or score targets that meet the aim, and measure with them
    bool choosesLimit = false, choosesScores = false;
};

Measure measure(rt::Value record, const Aim& aim, const Trial& trial);         // the runtime must be running
std::string complaintAbout(int level, const Measure& measure, const Aim& aim); // empty if the level meets its aim

} // namespace levelbench
