#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// A win that the game has not reported to the server yet. The win is stored in the save, so that it is not lost if the game is
// closed.
class UnreportedWin {
public:
    // Name of the member that contains the win in the player's save. `Connection::saveWin` writes this member.
    static constexpr const char* KEY_IN_SAVE = "awaited_win";

    // Adds the quest progress from the won level to the record of the win. `progress` has the format of
    // `QuestManager::queuedProgress`.
    static void setQuestProgress(const rt::Value& progress);
    // Moves the quest progress from the record of the win to the player's quests. If the quests are not loaded yet, the progress
    // is added as soon as they are loaded.
    static void applyQuestProgress(const std::string& network);
    // Stores the number of the won level, so that the map shows what the win has unlocked. Must be called before the win is added
    // to the player's progress.
    static void storeWonLevel(rt::Value& save);
    // Returns the level number that `storeWonLevel` has stored, and removes this number from the save. 0: no number is stored.
    static int takeWonLevel();
};

} // namespace hollyfen
