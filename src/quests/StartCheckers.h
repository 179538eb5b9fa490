#pragma once

namespace hollyfen {

// Updates the start conditions of quests that have not started yet. For example, a quest can start when the player has reached a
// certain level. Must be called whenever the QuestItem objects of these quests are created, because the save does not contain the
// state of the start conditions.
class StartCheckers {
public:
    static void checkPlayerLvl();
    static void checkCompletedQuests();
};

} // namespace hollyfen
