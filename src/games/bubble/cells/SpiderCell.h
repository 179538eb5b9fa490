#pragma once

#include "display/Sprite.h"

namespace hollyfen {

// Not built yet.
class SpiderCell : public rt::Sprite {};

} // namespace hollyfen
