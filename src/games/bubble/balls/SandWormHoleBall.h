#pragma once

#include "games/bubble/balls/BaseBall.h"

namespace hollyfen {

// Not built yet.
class SandWormHoleBall : public BaseBall {};

} // namespace hollyfen
