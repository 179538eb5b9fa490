#pragma once

#include "world/Wire.h"

namespace world {

// Adds an item of the game's catalogue to the account, as if the player had bought it.
void giveItem(const Value& account, int item, int count);
// Adds the free booster that the player gets for reaching this level, if there is one.
void giveUnlockedBooster(const Value& account, int level);

} // namespace world
