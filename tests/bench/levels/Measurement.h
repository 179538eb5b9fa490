#pragma once

#include "Aims.h"
#include "runtime/data/Value.h"

#include <array>

namespace levelbench {

// The results of many simulated games of one level. A child process writes these results into shared memory, so the struct must
// not contain pointers or texts.
struct Measurement {
    bool hasFinished = false;                  // false if the game has crashed
    int hangingSeed = 0;                       // the seed of a game that did not end; 0: all games have ended
    int limit = 0;                             // the number of moves or seconds that the player has in this level
    std::array<int, 3> scoreTargets{};         // the scores for one, two and three stars
    double winPercent = 0;                     // percentage of games that the simulated player has won with good moves
    double randomWinPercent = 0;               // percentage of games that the simulated player has won with random moves
    double threeStarPercent = 0;               // percentage of won games that gave three stars
    double averageStars = 0;                   // average number of stars in the won games
    std::array<int, 3> neededLimitQuartiles{}; // quartiles of the number of moves or seconds that the won games took
    double finaleSeconds = 0;                  // average number of seconds from the last move to the end of a won game
    double simulationSpeed = 0;                // how many times faster than real time the games were simulated
};

struct MeasureOptions {
    int gameCount = 200;
    bool choosesLimit = false;  // true: find a number of moves or seconds with which the level is as difficult as intended
    bool choosesScores = false; // true: find suitable scores for two and three stars
};

Measurement measureLevel(rt::Value record, const Aim& aim, const MeasureOptions& trial); // rt::app() must have been started
// Returns what is wrong with the level. Empty: the level is as difficult as intended.
std::string errorText(int level, const Measurement& measure, const Aim& aim);

} // namespace levelbench
