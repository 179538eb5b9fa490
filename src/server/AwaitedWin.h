#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// A win that was not reported to the server yet. The save stores the win as a record with the members `level`, `score` and
// `quests`, so that nothing is lost if the game is closed before the report. `Connection::keepWin` writes the record. The win
// counts when `Connection::endGame` reports it, or at the next start of the game.
class AwaitedWin {
public:
    static constexpr const char* RECORD = "awaited_win";

    // Adds the quest progress of the level to the stored win, in the format of `QuestManager::queued`.
    static void setQuests(const rt::Value& counts);
    // Applies the quest progress of the stored win to the player's quests. If the quests are not loaded yet, the progress is
    // applied when they are loaded.
    static void countQuests(const std::string& network);
    // Must be called before a win of the previous run is counted. If the player has not seen the results of that win, stores the
    // number of the level in the save, so that the map can announce what the player has unlocked.
    static void leaveUntold(rt::Value save);
    // Returns the number of the level that `leaveUntold` has stored, and removes it from the save. 0: none.
    static int takeUntold();
};

} // namespace hollyfen
