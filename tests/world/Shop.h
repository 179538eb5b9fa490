#pragma once

#include "world/Wire.h"

namespace world {

void give(const Value& account, int item, int count); // of the game's catalogue, as if it were bought
void giveWhatOpens(const Value& account, int level);  // the booster that a player gets free of charge as he reaches this level

} // namespace world
