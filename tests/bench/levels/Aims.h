#pragma once

#include <map>
#include <string>

namespace levelbench {

// The intended difficulty of a level: one line of aims.txt.
struct Aim {
    std::string kind = "ordinary"; // "ordinary", "lesson", "hard" or "boss"
    int wins = 70;                 // percentage of games that the simple player should win

    int least() const { return kind == "lesson" ? 90 : kind == "ordinary" ? 55 : 30; }
    int most() const { return kind == "lesson" ? 100 : kind == "ordinary" ? 85 : 50; }
};

std::map<int, Aim> readAims(const std::string& file); // by level

} // namespace levelbench
