#pragma once

#include "level/Game.h"
#include "social/SocApiUser.h"

#include <memory>

namespace hollyfen {

// Shows the dialogs after a level, reports the result to the server and updates the quests.
class EndGameDialogManager {
public:
    // Saves the win of the running level. Must be called as soon as the targets are met, because the program may be closed before
    // the level ends.
    static void saveWin();
    static void setEndGameData(std::shared_ptr<Game> gdata, int code, bool hasExpiredCherryBomb);
    static void endGameDialogsMobile();
    static void reportLevelResult();        // reports to the server how the level has ended; also called after a win
    static void showSpinnerUntilResponse(); // until the server has responded to reportLevelResult()
    // Returns true if the results dialog of a won level must still appear and report the win. While this is true, do not open any
    // other dialog or level.
    static bool hasPendingResultsDialog();
    // Shows what the last win has unlocked, if the program was closed before the results appeared. Must be called while the map
    // is shown.
    static void showUnseenUnlocks();
    static void showMapTutorialAfterFirstWin(int wonLevel); // if `wonLevel` is 1, starts the tutorial about the map
    static void showRetryDialog();
    static void onBossLevelFailedLastChanceDialogClosed();
    static void endGameCallBack();
    // Returns a friend whom the player has just passed on the map; null: there is none.
    static SocApiUserPtr findFriendBehindYou(const SocApiUsers& friends, int oldPosition);
    static const std::shared_ptr<Game>& endedGame();
};

} // namespace hollyfen
