#pragma once

#include "display/Sprite.h"

namespace hollyfen {

// The first thing on the screen; whoever starts the game puts it on the stage, and everything else follows from it.
class PrePreloaderMobile : public rt::Sprite {}; // Not built yet.

} // namespace hollyfen
