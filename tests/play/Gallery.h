#pragma once

#include <span>

// Opens any window of the game directly, without playing up to it. Used to look at the windows and to measure them.
namespace hollyfen::gallery {

struct Window {
    const char* name;
    void (*open)();
    bool needsFriends = false;
};

// The first three groups open on the map, the last group in the mini-game. Only the windows of aroundALevel() can be opened
// without a logged-in player.
std::span<const Window> aroundALevel();
std::span<const Window> notices(); // includes the mail
std::span<const Window> others();  // shop, wheel, quest, saves, the mini-game's lobby

std::span<const Window> inTheMiniGame();

} // namespace hollyfen::gallery
