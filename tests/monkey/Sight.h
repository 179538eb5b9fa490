#pragma once

#include "drive/Driver.h"

#include <optional>

// What the monkey sees of the running game.
namespace monkey::sight {

bool isLoading();
bool isShutOut();                   // by an error of the server, or until he has updated
std::vector<std::string> windows(); // the screen, then what lies over it by class
std::string scene();                // the same as one text

bool hasOpenField(); // of a level, with no window over it
bool hasOpenMines();
rt::Point centreOfCell(int column, int row);                       // of the level
std::optional<rt::Point> placeOf(const rt::DisplayObject& object); // where a finger meets it

struct Target {
    std::string name; // with that of its window
    rt::Point place;
    bool isButton = false;
};
std::vector<Target> targets(); // all that listens to touches and can be reached, but for the pieces

} // namespace monkey::sight
