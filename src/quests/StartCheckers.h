#pragma once

namespace hollyfen {

// Tell the waiting quests where the player stands. Nothing of that is stored: they are told anew whenever they are made.
class StartCheckers {
public:
    static void checkPlayerLvl();
    static void checkCompletedQuests();
};

} // namespace hollyfen
