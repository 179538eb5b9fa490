#pragma once

#include "drive/Driver.h"

#include <optional>

// What the monkey, a simulated player, sees of the running game.
namespace monkey::sight {

bool isLoading();
bool isPlayBlocked();                   // true if the player cannot play on, because of a server error or a required update
std::vector<std::string> windowNames(); // returns the name of the screen, followed by the class names of all open windows
std::string windowNamesText();          // returns the result of windowNames() as one text

bool canMakeMove();                          // true if the player can make a move in a level
bool canOpenMineCell();                      // true if the player can open a cell in the mini-game
rt::Point centreOfCell(int column, int row); // returns the position of a cell of the level, in pixels of the screen
// Returns a point where the player can touch this object. Empty: the object cannot be touched.
std::optional<rt::Point> findTouchPoint(const rt::DisplayObject& object);

struct TouchTarget {
    std::string name; // the path from the window to the object, such as "ShopDialog/btnClose"
    rt::Point point;
    bool isButton = false;
};
std::vector<TouchTarget> touchTargets(); // returns everything that the player can touch, except for the pieces of a level

} // namespace monkey::sight
