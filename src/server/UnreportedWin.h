#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// A win that the game has not reported to the server yet. The save keeps the win if the game is closed.
class UnreportedWin {
public:
    static constexpr const char* RECORD = "awaited_win"; // member of the save; written by `Connection::saveWin`

    // Adds the quest progress from the won level to the record of the win. `counts` has the format of `QuestManager::queued`.
    static void setQuests(const rt::Value& counts);
    // Moves the quest progress from the record of the win to the player's quests.
    static void countQuests(const std::string& network);
    // Stores the number of the won level for `takeUnseenWin`. Must be called before you add the win to the save.
    static void storeUnseenWin(rt::Value save);
    // Returns the level number from `storeUnseenWin`, and removes it from the save. 0: none.
    static int takeUnseenWin();
};

} // namespace hollyfen
