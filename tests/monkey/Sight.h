#pragma once

#include "drive/Driver.h"

#include <optional>

// What the monkey sees of the running game.
namespace monkey::sight {

bool isLoading();
bool isShutOut();                   // true if a server error or a required update blocks the player
std::vector<std::string> windows(); // the screen, then the class names of the windows above it
std::string scene();                // the same as one text

bool hasOpenField();                                               // true if a level accepts input and no window covers it
bool hasOpenMines();                                               // the same for the mini-game
rt::Point centreOfCell(int column, int row);                       // a cell of the level
std::optional<rt::Point> placeOf(const rt::DisplayObject& object); // a point where the player can touch the object

struct Target {
    std::string name; // includes the name of its window
    rt::Point place;
    bool isButton = false;
};
std::vector<Target> targets(); // everything that the player can touch, except for the pieces

} // namespace monkey::sight
