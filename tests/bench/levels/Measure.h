#pragma once

#include "Aims.h"
#include "runtime/data/Value.h"

#include <array>

namespace levelbench {

// What many games of one level show. Plain numbers only: it is handed from one process to another.
struct Measure {
    bool done = false;
    int hangingSeed = 0;
    int limit = 0; // moves or seconds
    std::array<int, 3> scoreTargets{};
    double wins = 0, randomWins = 0;      // percent of the games
    double threeStars = 0;                // percent of the wins
    double stars = 0;                     // of the average win
    std::array<int, 3> neededQuartiles{}; // moves or seconds that the wins took
    double finale = 0;                    // seconds that the average win plays on by itself
    double timesRealTime = 0;
};

struct Trial {
    int seeds = 200;
    bool choosesLimit = false, choosesScores = false; // that meet the aim, and measures with those
};

Measure measure(rt::Value record, const Aim& aim, const Trial& trial);         // the runtime has to be started
std::string complaintAbout(int level, const Measure& measure, const Aim& aim); // empty when it is as it should be

} // namespace levelbench
