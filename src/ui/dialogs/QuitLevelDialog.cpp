/*
 * Warns of the lost life before a level is left, and reports the mission as aborted and failed.
 */
#include "ui/dialogs/QuitLevelDialog.h"

#include "display/Text.h"
#include "games/bubble/BubbleMain.h"
#include "lang/LangManager.h"
#include "stat/OrvoStatWrapper.h"
#include "statistics/PellStatistics.h"

namespace hollyfen {

void QuitLevelDialog::show() {
    getChild<rt::Text>("bottomText").setText(LangManager::get("loss_of_life"));
    LeaveLevelDialog::show();
}

void QuitLevelDialog::reportLeaving() {
    // A level must still be running here and stay until the last line, which reads left again
    // after the base call.
    const Game& left = *BubbleMain::getInstance()->gdata;
    PellStatistics::trackMission(PellStatistics::MISSION_TYPE_ABORTED, left.level);
    LeaveLevelDialog::reportLeaving();
    OrvoStatWrapper::trackMissionFailed(left.level, left.getLvlCompletePercentForStat());
}

} // namespace hollyfen
