#include "games/bubble/animations/SuperTransformAnimation.h"

// Not built yet.
namespace hollyfen {

void SuperTransformAnimation::transformToSuper(BaseBall&, const std::vector<BallPtr>&) {}
void SuperTransformAnimation::destructor() {}

} // namespace hollyfen
