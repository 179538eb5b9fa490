#pragma once

#include "play/GameTest.h"
#include "world/GameServer.h"

namespace hollyfen {

// The real game against the stand-in world and the scripted modules. Both starts end on the menu, with the start's requests done.
struct WorldTest : GameTest {
    world::World world;
    world::Player player; // who is logged in

    WorldTest();
    ~WorldTest() override;
    void startAsGuest(int level = 1, int gold = 30);
    void startLoggedIn(const world::Player& who = {}); // on a device that remembers his login
    rt::Value me() { return accountOf(player.id); }
    // At the game server, live, once what is under way has been answered; a script, which answers it, asks world::account.
    rt::Value accountOf(const std::string& id);
};

} // namespace hollyfen
