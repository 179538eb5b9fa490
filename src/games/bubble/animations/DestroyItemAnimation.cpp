#include "games/bubble/animations/DestroyItemAnimation.h"

// Not built yet.
namespace hollyfen {

void DestroyItemAnimation::start(int) { addItemTweens(); }
void DestroyItemAnimation::addItemTweens() { animationsComplete(); }

} // namespace hollyfen
