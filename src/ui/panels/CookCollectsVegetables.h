#pragma once

#include "games/bubble/BubbleMain.h"
#include "utils/Log.h"

namespace hollyfen {

// The last step of a won level. The cook once carried the harvest away here; now it ends the level at once. Not built yet.
class CookCollectsVegetables {
public:
    static inline bool onScreen = false;
    static CookCollectsVegetables& getInstance() {
        static CookCollectsVegetables step;
        return step;
    }
    void show() {
        Log::i("COOKEND");
        if (BubbleMain* level = BubbleMain::getInstance()) level->endGame(BubbleMain::END_GAME_WIN, false);
    }
};

} // namespace hollyfen
