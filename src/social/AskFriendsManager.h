#pragma once

namespace hollyfen {

// On which levels the player may still ask a friend for moves or time: once for each attempt, and anew on another day.
class AskFriendsManager {
public:
    static void init();
    static bool canAskFriendOnLevel(int level);
    static void askedFriendOnLevel(int level) { note(level, false); }
    static void resetAskedFriendOnLevel(int level) { note(level, true); }

private:
    static void note(int level, bool canAsk);
    static inline int today_ = 0; // of the month, as it was at the start
};

} // namespace hollyfen
