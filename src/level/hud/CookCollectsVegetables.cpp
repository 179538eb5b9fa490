#include "level/hud/CookCollectsVegetables.h"

#include "base/log/Log.h"
#include "level/BubbleMain.h"
#include "level/hud/GamePanel.h"

namespace hollyfen {

CookCollectsVegetables& CookCollectsVegetables::getInstance() {
    static CookCollectsVegetables step;
    return step;
}

void CookCollectsVegetables::hide() {
    onScreen = false;
    Log::add("COOKEND");
    if (GamePanel::instance) GamePanel::instance->setTouchable(true);
    if (BubbleMain* const level = BubbleMain::getInstance())
        level->endGame(BubbleMain::END_GAME_WIN, BubbleMain::EndStep::ResultsOfWin);
}

} // namespace hollyfen
