#include "games/bubble/BubbleBackground.h"

// Not built yet.
namespace hollyfen {

BubbleBackground* BubbleBackground::instance() { return nullptr; }
void BubbleBackground::created() {}
void BubbleBackground::doLightAnim2() {}

} // namespace hollyfen
