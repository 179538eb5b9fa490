#pragma once

#include "play/GameTest.h"
#include "world/GameServer.h"

namespace hollyfen {

// A test fixture that runs the whole game with simulated servers and a simulated device.
struct WorldTest : GameTest {
    world::World world;
    world::Player player; // the logged-in player

    WorldTest();
    ~WorldTest() override;
    // The next two functions return when the game shows the main menu and the servers have answered all requests.
    void startAsGuest(int level = 1, int gold = 30);
    void startLoggedIn(const world::Player& who = {}); // starts the game as if the player had logged in earlier
    rt::Value myAccount() { return accountOf(player.id); }
    // Returns the player's account at the game server. Changes to the returned record change the account. This function waits for
    // all pending responses. In a script for World::setResponse(), it would wait forever, so call world::account there.
    rt::Value accountOf(const std::string& id);
};

} // namespace hollyfen
