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

// Each function returns a group of windows. Before you open a window, log the player in and open the map. For the windows of
// inTheMiniGame(), also start the mini-game. The windows of aroundALevel() need a logged-in player only if `needsFriends` is
// true.
std::span<const Window> aroundALevel(); // windows that open before, during or after a level
std::span<const Window> notices();      // messages, questions and the mail
std::span<const Window> others();       // for example the shop, the wheel of fortune and the quests

std::span<const Window> inTheMiniGame();

} // namespace hollyfen::gallery
