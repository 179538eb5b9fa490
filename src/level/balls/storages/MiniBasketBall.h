#pragma once

#include "level/balls/storages/StorageBall.h"

namespace hollyfen {

// Not built yet.
class MiniBasketBall : public StorageBall {
public:
    bool isLarge() const override { return false; }
    void overturn() {} // a blast spills what it holds
};

} // namespace hollyfen
