#pragma once

#include <map>
#include <string>

namespace levelbench {

// The intended difficulty of a level, from aims.txt. data/levels/README.md explains how the simulated player chooses its moves.
struct Aim {
    std::string kind = "ordinary"; // "ordinary", "lesson", "hard" or "boss"
    int intendedWinPercent = 70;   // percentage of games that the simulated player should win with good moves

    // The lowest and highest percentage of won games that are acceptable for this kind of level.
    int minWinPercent() const { return kind == "lesson" ? 90 : kind == "ordinary" ? 55 : 30; }
    int maxWinPercent() const { return kind == "lesson" ? 100 : kind == "ordinary" ? 85 : 50; }
};

std::map<int, Aim> readAims(const std::string& file); // returns the intended difficulty of each level

} // namespace levelbench
