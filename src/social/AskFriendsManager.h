#pragma once

namespace hollyfen {

// Remembers on which levels the player has asked a friend for extra moves or time. The player can ask again after losing the
// level, or after restarting the game on another day.
class AskFriendsManager {
public:
    static void init();
    static bool canAskFriendOnLevel(int level);
    static void askedFriendOnLevel(int level) { setCanAskFriend(level, false); }
    static void resetAskedFriendOnLevel(int level) { setCanAskFriend(level, true); }

private:
    static void setCanAskFriend(int level, bool canAsk);
    static inline int dayOfMonth_ = 0; // day of the month on which the game was started
};

} // namespace hollyfen
