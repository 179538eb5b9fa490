#pragma once

#include "games/bubble/boosters/ManualBooster.h"

namespace hollyfen {

// Not built yet.
class BoosterWand : public ManualBooster {};

} // namespace hollyfen
