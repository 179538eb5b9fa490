#include "games/bubble/animations/SoulAbsorbAnimation.h"

#include "games/bubble/balls/BaseBall.h"

// Not built yet.
namespace hollyfen {

void SoulAbsorbAnimation::start() {
    rt::timers().after(seconds_ * 1000, this, [this] {
        for (const BallPtr& part : parts_) part->setVisible(false);
        complete();
    });
}

} // namespace hollyfen
