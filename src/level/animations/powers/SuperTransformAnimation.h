#pragma once

#include "level/field/BubbleActionVO.h"

#include <vector>

namespace hollyfen {

// The flash under a new super piece. Nobody waits for it.
class SuperTransformAnimation {
public:
    static void transformToSuper(BaseBall& piece, const std::vector<BallPtr>& parts);
};

} // namespace hollyfen
