#pragma once

#include <map>
#include <string>

namespace levelbench {

// How hard a level is meant to be: a line of aims.txt.
struct Aim {
    std::string kind = "ordinary"; // or lesson, hard, boss
    int wins = 70;                 // percent of the simple player's games

    int least() const { return kind == "lesson" ? 90 : kind == "ordinary" ? 55 : 30; }
    int most() const { return kind == "lesson" ? 100 : kind == "ordinary" ? 85 : 50; }
};

std::map<int, Aim> readAims(const std::string& file); // by level

} // namespace levelbench
