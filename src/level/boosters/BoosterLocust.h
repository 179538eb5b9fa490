#pragma once

#include "level/boosters/ManualBooster.h"

namespace hollyfen {

// Not built yet.
class BoosterLocust : public ManualBooster {};

} // namespace hollyfen
