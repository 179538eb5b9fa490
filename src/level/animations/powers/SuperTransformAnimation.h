#pragma once

#include "level/field/BubbleActionVO.h"

#include <vector>

namespace hollyfen {

// Shows a flash behind a vegetable that becomes a super vegetable. The turn does not wait for the flash.
class SuperTransformAnimation {
public:
    static void transformToSuper(BaseBall& piece, const std::vector<BallPtr>& parts);
};

} // namespace hollyfen
