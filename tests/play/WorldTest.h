#pragma once

#include "play/GameTest.h"
#include "world/GameServer.h"

namespace hollyfen {

// Runs the real game against the stand-in world and the scripted modules. Both start functions return on the menu, after the
// requests of the start have been answered.
struct WorldTest : GameTest {
    world::World world;
    world::Player player; // the logged-in player

    WorldTest();
    ~WorldTest() override;
    void startAsGuest(int level = 1, int gold = 30);
    void startLoggedIn(const world::Player& who = {}); // on a device that remembers the player's login
    rt::Value me() { return accountOf(player.id); }
    // Waits for pending responses, then returns the player's live account at the game server. A script that is passed to
    // World::script() must call world::account instead, because this function would wait for the script's own response.
    rt::Value accountOf(const std::string& id);
};

} // namespace hollyfen
