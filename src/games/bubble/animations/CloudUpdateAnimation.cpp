#include "games/bubble/animations/CloudUpdateAnimation.h"

// Not built yet.
namespace hollyfen {

void CloudUpdateAnimation::cleanTexture() {}
void CloudUpdateAnimation::StartCloudUpdateAnimation(int, double, double) { item->dispose(); }

} // namespace hollyfen
