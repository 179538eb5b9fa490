#pragma once

#include "level/balls/storages/StorageBall.h"

namespace hollyfen {

// Not built yet.
class CauldronBall : public StorageBall {
public:
    bool isBoiling() const { return false; }
    bool isReadyToUse() const { return false; }
    void beginUsePhase() {} // the jug follows the finger until it is poured
};

} // namespace hollyfen
