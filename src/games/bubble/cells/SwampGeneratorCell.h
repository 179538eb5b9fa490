#pragma once

#include "display/Sprite.h"

namespace hollyfen {

// A frog. Not built yet.
class SwampGeneratorCell : public rt::Sprite {};

} // namespace hollyfen
