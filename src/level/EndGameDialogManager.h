#pragma once

#include "level/Game.h"
#include "social/SocApiUser.h"

#include <memory>

namespace hollyfen {

// Everything that follows the end of a level: dialogs, the report to the server, quests. It keeps the data of the last ending,
// because the level is gone before its results are shown.
class EndGameDialogManager {
public:
    static void keepWin(); // of the running level, whose targets are met: it counts whatever ends the game now
    static void setEndGameData(std::shared_ptr<Game> gdata, int code, bool cherry);
    static void endGameDialogsMobile();
    static void surrender();     // only reports it
    static void waitForAnswer(); // under the spinner, if the server has not answered the report yet
    static bool resultsAreDue(); // of a win, which is reported by them: nothing may be begun on the map before they have come
    static void tellUntoldWin(); // on the map: what a win opened whose results the end of the game has cut off
    static void offerMapLesson(int wonLevel);
    static void showRetryDialog();
    static void onBossLevelFailedLastChanceDialogClosed();
    static void endGameCallBack();
    // The friend who has just been passed on the map and is most worth a word; none when nobody stands there.
    static SocApiUserPtr findFriendBehindYou(const SocApiUsers& friends, int oldLevel);
    static const std::shared_ptr<Game>& gdata();
};

} // namespace hollyfen
