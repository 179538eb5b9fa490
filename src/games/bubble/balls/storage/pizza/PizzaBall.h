#pragma once

#include "games/bubble/balls/storage/StorageBall.h"

namespace hollyfen {

// Not built yet.
class PizzaBall : public StorageBall {
public:
    void rotate() {} // an eighth of a turn
};

} // namespace hollyfen
