#pragma once

#include "level/boosters/ManualBooster.h"

namespace hollyfen {

// Not built yet.
class BoosterWand : public ManualBooster {};

} // namespace hollyfen
