#pragma once

#include "level/Game.h"
#include "social/SocApiUser.h"

#include <memory>

namespace hollyfen {

// Runs everything that follows the end of a level: dialogs, the report to the server, quests. It keeps the data of the level that
// ended last, because the level is destroyed before its results are shown.
class EndGameDialogManager {
public:
    // Stores the win of the running level. Must be called when the level's targets are met. The win then counts even if the
    // program ends before the level does.
    static void keepWin();
    static void setEndGameData(std::shared_ptr<Game> gdata, int code, bool cherry);
    static void endGameDialogsMobile();
    static void surrender();     // only reports the end of the level, without a dialog
    static void waitForAnswer(); // shows the spinner until the server has answered the report
    // True while the results of a won level are still to be shown. Nothing new may start on the map before, because the results
    // dialog also reports the win.
    static bool resultsAreDue();
    // Announces what a win has unlocked, if the program ended before the results of that win were shown. Must be called on the
    // map.
    static void tellUntoldWin();
    static void offerMapLesson(int wonLevel);
    static void showRetryDialog();
    static void onBossLevelFailedLastChanceDialogClosed();
    static void endGameCallBack();
    // Returns the friend whom the player has just passed on the map; null: none. If there are several, paying friends who have
    // been away for some days come first.
    static SocApiUserPtr findFriendBehindYou(const SocApiUsers& friends, int oldLevel);
    static const std::shared_ptr<Game>& gdata();
};

} // namespace hollyfen
