#pragma once

#include "display/Sprite.h"

namespace hollyfen {

// The HUD of a level. Not built yet.
class GamePanel : public rt::Sprite {
public:
    static inline GamePanel* instance = nullptr;
    static inline bool stopGame = false; // the level has ended
    static inline bool boosterTargetWasChosen = false;
    static void useBoosterComplete() {}
    rt::Point getClockPosition() { return {}; } // stage pixels
    void destroySettingsUI() {}
};

} // namespace hollyfen
