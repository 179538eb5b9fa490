#pragma once

namespace hollyfen {

// These functions report the player's level and completed quests to the quests that have not started yet. The progress towards
// the start of a quest is not saved. Therefore, these functions must be called again whenever the quest objects have been
// created.
class StartCheckers {
public:
    static void checkPlayerLvl();
    static void checkCompletedQuests();
};

} // namespace hollyfen
