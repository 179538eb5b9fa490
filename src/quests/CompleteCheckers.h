#pragma once

namespace hollyfen {

// Game events do not report some values, such as the player's level, stars and gold. These functions report them to the active
// quests.
class CompleteCheckers {
public:
    static void checkAll();
    static void checkPlayerLvl(); // reports the highest level that the player has passed
    static void checkPlayerStars();
    static void checkPlayerSeeds();
    static void checkStarsContract(); // updates all conditions that count stars on certain levels
    // Reports friends whom the player has overtaken on the map. Does nothing until the player has opened the window of a quest
    // that counts overtaken friends.
    static void checkPlayersBehind();
    static void onFriendOvertaken(); // must be called when the player has overtaken a friend by winning a level
    static void checkPlayerAmulets();
    // Checks whether the player is in the game's group in the social network. Most networks do not support this.
    static void checkInGrop();
};

} // namespace hollyfen
