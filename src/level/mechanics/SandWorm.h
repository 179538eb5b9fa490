#pragma once

#include "level/AfterMoveMechanicEvent.h"
#include "level/BubbleMain.h"
#include "level/LevelState.h"

namespace hollyfen {

// Not built yet.
class SandWorm : public LevelPart {
public:
    static inline bool enableSound = false;
    bool anyHoleClosed = false; // in the last act
    void init() {}
    void act() {
        BubbleMain::getInstance()->dispatcher.dispatch(AfterMoveMechanicEvent(AfterMoveMechanicEvent::SAND_WORM_COMPLETE));
    }
    void kill() {}
    void destroy() {}
};

} // namespace hollyfen
