#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Not built yet.
class SpiderCell : public rt::Sprite {};

} // namespace hollyfen
