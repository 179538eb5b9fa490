#pragma once

#include "level/boosters/ManualBooster.h"

namespace hollyfen {

// Not built yet.
class BoosterCat : public ManualBooster {};

} // namespace hollyfen
