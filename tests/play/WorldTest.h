#pragma once

#include "play/GameTest.h"
#include "world/GameServer.h"

namespace hollyfen {

// A test fixture that runs the whole game with simulated servers (`world`) and a simulated device. startAsGuest() and
// startLoggedIn() return when the game shows the main menu and the servers have answered all requests.
struct WorldTest : GameTest {
    world::World world;
    world::Player player; // the logged-in player

    WorldTest();
    ~WorldTest() override;
    void startAsGuest(int level = 1, int gold = 30);
    void startLoggedIn(const world::Player& who = {}); // starts the game as if the player had logged in earlier
    rt::Value me() { return accountOf(player.id); }
    // Waits for pending responses, then returns the account of the player with this id at the game server. Changes to the
    // returned record change the account. A script that is passed to World::script() must call world::account instead, because
    // this function would wait for the script's own response.
    rt::Value accountOf(const std::string& id);
};

} // namespace hollyfen
