#pragma once

#include "runtime/data/Value.h"

#include <string>

namespace hollyfen {

// A win that is sure and not reported yet, as a member of its player's save: `level`, `score`, and `quests` until the results
// have come. So a game that ends meanwhile loses no part of it. Connection::keepWin writes the record, and its end counts it.
class AwaitedWin {
public:
    static constexpr const char* RECORD = "awaited_win";

    static void setQuests(const rt::Value& counts);      // what the level has counted for them, as QuestManager::queued gives it
    static void countQuests(const std::string& network); // once, as soon as that player's quests are there
    static void leaveUntold(rt::Value save);             // it counts without its results: what they would tell is left to the map
    static int takeUntold();                             // its level; 0: none
};

} // namespace hollyfen
