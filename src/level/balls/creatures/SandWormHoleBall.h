#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

// Not built yet.
class SandWormHoleBall : public BaseBall {};

} // namespace hollyfen
