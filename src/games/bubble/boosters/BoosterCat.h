#pragma once

#include "games/bubble/boosters/ManualBooster.h"

namespace hollyfen {

// Not built yet.
class BoosterCat : public ManualBooster {};

} // namespace hollyfen
