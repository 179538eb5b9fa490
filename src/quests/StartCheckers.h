#pragma once

namespace hollyfen {

// Report the player's level and completed quests to the quests that have not started yet. The save does not store this progress,
// so the checks must run again whenever these quest objects are created.
class StartCheckers {
public:
    static void checkPlayerLvl();
    static void checkCompletedQuests();
};

} // namespace hollyfen
