#pragma once

#include "display/Sprite.h"

namespace hollyfen {

// The plate behind the counters of a level's targets. Not built yet.
class VegetablesPanel : public rt::Sprite {};

} // namespace hollyfen
