#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// A win that is certain but not reported yet. The player's save stores it as a record with `level`, `score` and `quests`, so that
// nothing is lost if the game ends before the report. `Connection::keepWin` writes the record. `Connection::endGame` or the next
// start counts the win.
class AwaitedWin {
public:
    static constexpr const char* RECORD = "awaited_win";

    // Stores the level's quest progress, in the format of `QuestManager::queued`.
    static void setQuests(const rt::Value& counts);
    // Hands the stored progress to the player's quests, which count it once they are loaded.
    static void countQuests(const std::string& network);
    // Called for a win that is counted without showing its results dialogs. Notes the level in the save, so that the map can show
    // what those dialogs would have announced.
    static void leaveUntold(rt::Value save);
    // Returns the level that `leaveUntold` has noted, and removes the note. 0: none.
    static int takeUntold();
};

} // namespace hollyfen
