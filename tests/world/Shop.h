#pragma once

#include "world/Wire.h"

namespace world {

void give(const Value& account, int item, int count); // gives an item of the game's catalogue, as if it were bought
void giveWhatOpens(const Value& account, int level);  // gives the booster that is free when the player reaches this level

} // namespace world
