#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// A win that the game has not reported to the server yet. The win is stored in the save, as a record with the members `level`,
// `score` and `quests`, so that it is not lost if the game is closed before the report. `Connection::keepWin` writes this record.
// The next level is unlocked only when `Connection::endGame` reports the win, or at the next start of the game.
class AwaitedWin {
public:
    static constexpr const char* RECORD = "awaited_win";

    // Adds the quest progress from the won level to the record of the win. `counts` has the format of `QuestManager::queued`.
    static void setQuests(const rt::Value& counts);
    // Removes the quest progress from the record of the win and applies it to the player's quests. If the quests are not loaded
    // yet, the progress is applied as soon as they are loaded.
    static void countQuests(const std::string& network);
    // Must be called if `save` contains a win of the previous run of the game, before this win is added to the player's progress.
    // If it is the first win of the level and the player has not seen the result yet, stores the level's number in `save`. The
    // map then tells the player what the win has unlocked.
    static void leaveUntold(rt::Value save);
    // Returns the level number that `leaveUntold` has stored, and removes this number from the save. 0: no number is stored.
    static int takeUntold();
};

} // namespace hollyfen
