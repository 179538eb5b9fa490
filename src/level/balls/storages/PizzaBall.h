#pragma once

#include "level/balls/storages/StorageBall.h"

namespace hollyfen {

// Not built yet.
class PizzaBall : public StorageBall {
public:
    void rotate() {} // an eighth of a turn
};

} // namespace hollyfen
