#pragma once

namespace hollyfen {

// Tell the active quests what no event does: how far the player has come, and what he has.
class CompleteCheckers {
public:
    static void checkAll();
    static void checkPlayerLvl(); // the highest that he has passed
    static void checkPlayerStars();
    static void checkPlayerSeeds();
    static void checkStarsContract(); // all that count the stars of certain levels
    static void checkPlayersBehind(); // friends on the map, once a quest's window has begun to count them
    static void onFriendOvertaken();  // by the level that has just been won
    static void checkPlayerAmulets();
    static void checkInGrop(); // the game's group in his network; most networks never answer
};

} // namespace hollyfen
