#include "games/bubble/cells/GlassGround.h"

// Not built yet.
namespace hollyfen {

void GlassGround::cleanTexture() {}

} // namespace hollyfen
