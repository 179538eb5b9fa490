#pragma once

#include "level/Game.h"
#include "social/SocApiUser.h"

#include <memory>

namespace hollyfen {

// Controls what happens after the end of a level: shows the dialogs, reports the result to the server and updates the quests. The
// level is destroyed before its results are shown, so this class keeps the data of the level that has ended last.
class EndGameDialogManager {
public:
    // Saves that the player has won the running level. Must be called as soon as the targets are met. The win then counts even if
    // the program is closed before the level has ended.
    static void keepWin();
    static void setEndGameData(std::shared_ptr<Game> gdata, int code, bool cherry);
    static void endGameDialogsMobile();
    static void surrender();     // reports the end of the level to the server, without showing a dialog
    static void waitForAnswer(); // shows a spinner until the server has responded to this report
    // Returns true if a level was won and its results dialog has not appeared yet. No other dialog or level may be opened on the
    // map until then, because the results dialog also reports the win.
    static bool resultsAreDue();
    // If the program was closed after a win but before the results were shown, this function now announces what the player has
    // unlocked with that win. Must be called while the map is shown.
    static void tellUntoldWin();
    static void offerMapLesson(int wonLevel); // after level 1, starts the part of the tutorial that explains the map
    static void showRetryDialog();
    static void onBossLevelFailedLastChanceDialogClosed();
    static void endGameCallBack();
    // Returns the friend whom the player has just passed on the map; null: none. If the player has passed several friends, a
    // friend who has paid and has not played for some days is preferred. On Facebook, the first friend of the list is returned
    // instead.
    static SocApiUserPtr findFriendBehindYou(const SocApiUsers& friends, int oldLevel);
    static const std::shared_ptr<Game>& gdata();
};

} // namespace hollyfen
