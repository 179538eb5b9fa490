#pragma once

#include "world/People.h"

// The save server. Tests set its offers in the state "stock": `coins`, `coins_time`, `booster` and `settings` as the game reads
// them, and `packs`. Tests can also make the server refund gold. For a player with an account, they set the amount in the
// account's `refund`, and for a guest in `guest` of the state "refunds".
namespace world {

// Simulates that the guest has uploaded this save from another device. At the next upload, the player must choose one of the
// two saves.
void uploadFromOtherDevice(World& world, const Value& save, bool tablet = true);
Value guestCopy(World& world); // the guest's save that was uploaded last

} // namespace world
