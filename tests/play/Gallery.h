#pragma once

#include <span>

// Every window of the game, opened without the play that leads to it: to be looked at, and to be timed.
namespace hollyfen::gallery {

struct Window {
    const char* name;
    void (*open)();
    bool needsFriends = false;
};

// On the map. All but the first group need a player who is logged in.
std::span<const Window> aroundALevel();
std::span<const Window> notices(); // and the mail
std::span<const Window> others();  // shop, wheel, quest, saves, the mini-game's lobby

std::span<const Window> inTheMiniGame();

} // namespace hollyfen::gallery
