/*
 * Waits 1200 milliseconds, then refreshes the view of each piece and reports COMPLETE; destroy()
 * lets the pieces go.
 */
#include "games/bubble/animations/Remix/RemixGroundAnimation.h"

#include "anim/Timers.h"
#include "games/bubble/balls/BaseBall.h"

// Not built yet.
namespace hollyfen {

void RemixGroundAnimation::start() {
    rt::timers().after(1200, this, [this] {
        for (const BallPtr& piece : pieces_) piece->updateView();
        dispatch(COMPLETE);
    });
}
void RemixGroundAnimation::destroy() { pieces_.clear(); }

} // namespace hollyfen
