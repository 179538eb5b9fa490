#pragma once

namespace hollyfen {

// Reports progress to the quests that have not started yet. Must be called whenever these QuestItem objects are created, because
// this progress is not saved.
class StartCheckers {
public:
    static void checkPlayerLvl();
    static void checkCompletedQuests();
};

} // namespace hollyfen
