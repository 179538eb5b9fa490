#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

// Worm, chrysalis and butterfly: one piece that grows. Not built yet.
class ButterflyBall : public BaseBall {};

} // namespace hollyfen
