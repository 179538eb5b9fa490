#pragma once

#include "level/LevelState.h"

namespace hollyfen {

// Not built yet.
class PraiseManager : public LevelPart {
public:
    static PraiseManager& getInstance() { return ofLevel<PraiseManager>(); }
    void praiseUpline(int) {}       // a cascade step
    void praiseSuperElement(int) {} // a power
};

} // namespace hollyfen
