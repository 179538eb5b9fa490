#pragma once

#include "world/Wire.h"

namespace world {

void give(const Value& account, int item, int count); // of the game's catalogue, as if it were bought

} // namespace world
