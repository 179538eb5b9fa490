#pragma once

#include "level/Game.h"
#include "social/SocApiUser.h"

#include <memory>

namespace hollyfen {

// Controls what happens after the end of a level: shows the dialogs, reports the result to the server and updates the quests. The
// level is destroyed before its results are shown, so this class keeps the data that the dialogs need.
class EndGameDialogManager {
public:
    // Saves that the player has won the running level. Must be called as soon as the targets are met. The win then counts even if
    // the program is closed before the level has ended.
    static void keepWin();
    static void setEndGameData(std::shared_ptr<Game> gdata, int code, bool cherry);
    static void endGameDialogsMobile();
    static void surrender();     // reports to the server how the level has ended; also called after a win
    static void waitForAnswer(); // shows a spinner until the server has responded to the report of surrender()
    // Returns true if a level was won and its results dialog has not appeared yet. In this case, do not open another dialog or
    // level on the map. The results dialog must appear first, because it reports the win to the server.
    static bool resultsAreDue();
    // If the program was closed after a win but before the results were shown, tells the player what that win has unlocked. Must
    // be called while the map is shown.
    static void tellUntoldWin();
    static void offerMapLesson(int wonLevel); // if `wonLevel` is 1, starts the tutorial about the map
    static void showRetryDialog();
    static void onBossLevelFailedLastChanceDialogClosed();
    static void endGameCallBack();
    // Returns the friend whom the player has just passed on the map, or null if the player has passed nobody. If the player has
    // passed several friends, a friend who has paid and has not played for some days is preferred. On Facebook, the function
    // always returns the first of the passed friends.
    static SocApiUserPtr findFriendBehindYou(const SocApiUsers& friends, int oldLevel);
    static const std::shared_ptr<Game>& gdata();
};

} // namespace hollyfen
