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

// Before you open one of these windows, open the map and log the player in. Exception: a window from levelWindows() needs the
// login only if its member `needsFriends` is true.
std::span<const Window> levelWindows();  // windows that open before, during or after a level
std::span<const Window> noticeWindows(); // messages, questions and the mail
std::span<const Window> otherWindows();  // for example the shop, the wheel of fortune and the quests

// Before you open one of these windows, log the player in and start the mini-game.
std::span<const Window> miniGameWindows();

} // namespace hollyfen::gallery
