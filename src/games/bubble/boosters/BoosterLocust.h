#pragma once

#include "games/bubble/boosters/ManualBooster.h"

namespace hollyfen {

// Not built yet.
class BoosterLocust : public ManualBooster {};

} // namespace hollyfen
