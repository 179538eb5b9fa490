#pragma once

#include "level/field/BubbleActionVO.h"

#include <vector>

namespace hollyfen {

// The flash under a new super piece. The turn does not wait for it.
class SuperTransformAnimation {
public:
    static void transformToSuper(BaseBall& piece, const std::vector<BallPtr>& parts);
};

} // namespace hollyfen
