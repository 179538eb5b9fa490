#pragma once

#include "world/People.h"

// The simulated save server. The record `world.state("stock")` contains the sales that the server reports. Tests can set its
// members `coins`, `coins_time`, `booster`, `settings` and `packs`, in the format that the game reads.
//
// The server can also refund gold. For a guest, set the amount with `world.state("refunds").set("guest", amount)`. For a player
// who is logged in, set the member `refund` of the account.
namespace world {

// Simulates that the guest has uploaded this save from another device. When the game uploads its own save next, the player must
// choose one of the two saves.
void uploadFromOtherDevice(World& world, const Value& save, bool tablet = true);
Value guestCopy(World& world); // returns the guest's save that was uploaded last

} // namespace world
