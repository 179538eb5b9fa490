#pragma once

#include <span>

// Lists the game's windows, with functions that open them directly. Used by tests, benchmarks and the test driver's command
// `window`.
namespace hollyfen::gallery {

struct Window {
    const char* name;
    void (*open)();
    bool needsFriends = false; // true if the window shows a friend, so that the player must be logged in
};

// Open the map before you open one of these windows. Also log the player in, except for windows of aroundALevel() without
// `needsFriends`.
std::span<const Window> aroundALevel(); // windows that open before, during or after a level
std::span<const Window> notices();      // messages, questions and the mail
std::span<const Window> others();       // for example the shop, the wheel of fortune and the quests

// Also start the mini-game before you open one of these windows.
std::span<const Window> inTheMiniGame();

} // namespace hollyfen::gallery
