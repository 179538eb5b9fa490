#include "level/dialogs/QuitLevelDialog.h"

#include "analytics/OrvoStatWrapper.h"
#include "analytics/PellStatistics.h"
#include "base/lang/LangManager.h"
#include "level/BubbleMain.h"
#include "runtime/display/Text.h"

namespace hollyfen {

void QuitLevelDialog::show() {
    getChild<rt::Text>("bottomText").setText(LangManager::get("loss_of_life"));
    LeaveLevelDialog::show();
}

void QuitLevelDialog::reportLeaving() {
    const Game& left = *BubbleMain::getInstance()->gdata;
    PellStatistics::trackMission(PellStatistics::MISSION_TYPE_ABORTED, left.level);
    LeaveLevelDialog::reportLeaving();
    OrvoStatWrapper::trackMissionFailed(left.level, left.getLvlCompletePercentForStat());
}

} // namespace hollyfen
