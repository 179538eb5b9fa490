#pragma once

namespace hollyfen {

// These functions report the player's level and completed quests to the quests that have not started yet. The progress towards
// the start of a quest is not saved. Therefore, these functions must be called each time the quest objects are created.
class StartCheckers {
public:
    static void checkPlayerLvl();
    static void checkCompletedQuests();
};

} // namespace hollyfen
