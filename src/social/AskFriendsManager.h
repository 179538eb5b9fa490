#pragma once

namespace hollyfen {

// Remembers for each level whether the player may ask a friend for extra moves or time. The player may ask once per attempt at a
// level. Requests are allowed again on all levels when the game is started on another day.
class AskFriendsManager {
public:
    static void init();
    static bool canAskFriendOnLevel(int level);
    static void askedFriendOnLevel(int level) { note(level, false); }
    static void resetAskedFriendOnLevel(int level) { note(level, true); }

private:
    static void note(int level, bool canAsk);
    static inline int today_ = 0; // day of the month when the game was started
};

} // namespace hollyfen
