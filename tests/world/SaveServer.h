#pragma once

#include "world/People.h"

// The save server. A test sets what it has on offer in the state "stock": `coins`, `coins_time`, `booster`, `settings` as the
// game reads them, and `packs`. It gives back the gold that stands as `refund` in an account, or in the state "refunds" under
// "guest".
namespace world {

// The guest has played on another device, which uploaded this save: whoever uploads next has to choose.
void uploadFromOtherDevice(World& world, const Value& save, bool tablet = true);
Value guestCopy(World& world); // the save that was uploaded last

} // namespace world
