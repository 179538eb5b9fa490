#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

// What a snail leaves behind. Not built yet.
class GooBall : public BaseBall {
public:
    bool isMovable() const override { return false; }
};

} // namespace hollyfen
