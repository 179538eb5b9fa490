#pragma once

namespace hollyfen {

// Updates the progress of the active quests whose conditions depend on the player's current data, such as level, stars and gold.
class CompleteCheckers {
public:
    static void checkAll();
    static void checkPlayerLvl(); // tells the quests the number of the highest level that the player has won
    static void checkPlayerStars();
    static void checkPlayerSeeds();
    static void checkStarsContract(); // updates all quest conditions about the player's stars on certain levels
    // Reports friends whom the player has overtaken on the map. Does nothing until the player has opened the window of a quest
    // that counts overtaken friends.
    static void checkPlayersBehind();
    static void onFriendOvertaken(); // must be called when the player has overtaken a friend on the map by winning a level
    static void checkPlayerAmulets();
    // Completes the quest conditions that ask the player to join the game's group in the social network. Does not check whether
    // the player has really joined the group.
    static void checkInGrop();
};

} // namespace hollyfen
