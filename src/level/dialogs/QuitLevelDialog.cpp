#include "level/dialogs/QuitLevelDialog.h"

#include "analytics/OrvoStatWrapper.h"
#include "analytics/PellStatistics.h"
#include "base/lang/LangManager.h"
#include "level/BubbleMain.h"

namespace hollyfen {

void QuitLevelDialog::fillLayout() {
    setTextOf("bottomText", LangManager::get(isLevelWon() ? "won_already" : "loss_of_life"));
    LeaveLevelDialog::fillLayout();
}

void QuitLevelDialog::trackLevelExit() {
    const Game& left = *BubbleMain::getInstance()->gameState;
    PellStatistics::trackMission(PellStatistics::MISSION_TYPE_ABORTED, left.level);
    LeaveLevelDialog::trackLevelExit();
    OrvoStatWrapper::trackMissionFailed(left.level, left.getLvlCompletePercentForStat());
}

} // namespace hollyfen
