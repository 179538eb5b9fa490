#pragma once

#include "world/People.h"

// The simulated save server. Tests can set these data:
// - `world.serverData("stock")`: the special offers in the shop, in the format that the game reads
// - `guest` in `world.serverData("refunds")`: an amount of gold that the server refunds to a guest
// - `refund` in an account: an amount of gold that the server refunds to a logged-in player
namespace world {

// Simulates that the guest has uploaded this save from another device. After the game's next upload, the player must choose one
// of the two saves.
void uploadFromOtherDevice(World& world, const Value& save, bool tablet = true);
Value lastGuestSave(World& world); // returns the guest's save that was uploaded last

} // namespace world
