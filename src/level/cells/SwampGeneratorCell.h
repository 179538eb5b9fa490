#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// A frog. Not built yet.
class SwampGeneratorCell : public rt::Sprite {};

} // namespace hollyfen
