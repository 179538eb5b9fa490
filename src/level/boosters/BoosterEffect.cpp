#include "level/boosters/BoosterEffect.h"

#include "base/Dim.h"
#include "level/BubbleMain.h"
#include "level/boosters/BoosterCursorView.h"
#include "level/field/BubbleField.h"
#include "runtime/display/Stage.h"
#include "toolkit/Root3d.h"
#include "toolkit/effects/SkelObject.h"

namespace hollyfen {

namespace {

struct RunningBoosterAnimations : LevelPart {
    int count = 0;
};

} // namespace

rt::Sprite& boosterLayer() { return Root3d::instance ? Root3d::instance->gameContainer() : rt::stage().content(); }
rt::Point pointInBoosterLayer(rt::Point inField) { return BubbleField::getInstance()->localToOther(inField, boosterLayer()); }
rt::Point pointInBoosterLayer(const BubbleCell& cell) { return pointInBoosterLayer(cell.getCenterPoint()); }

bool BoosterEffect::boosterPlay() { return levelPart<RunningBoosterAnimations>().count > 0; }

// Must be called when the animation of a booster begins. The player cannot leave the level until markAnimationAsEnded() is
// called.
void BoosterEffect::markAnimationAsStarted() {
    // Count the animations that are running in this level. boosterPlay() returns true while there are any. Count this animation
    // only once, even if this function is called again.
    if (!isPlaying_) ++levelPart<RunningBoosterAnimations>().count;
    isPlaying_ = true;

    // Stop the countdown of a timed level. If it has already stopped, this call does nothing.
    BubbleMain::getInstance()->pauseTimeForHelper(true);
}

void BoosterEffect::markAnimationAsEnded() {
    if (isPlaying_) --levelPart<RunningBoosterAnimations>().count;
    isPlaying_ = false;
    BubbleMain::getInstance()->pauseTimeForHelper(false); // the countdown usually continues at the player's next touch
}

void BoosterEffect::keepScreenFromRotating() {
    keepsScreenFromRotating_ = true;
    Dim::autoOrient = false;
}

void BoosterEffect::onShutDown() {
    if (keepsScreenFromRotating_) Dim::autoOrient = true;
}

void BoosterEffect::playOnce(SkelObject& figure, const char* state) {
    BoosterCursorView::slideInFromCursor(figure);
    LevelState::current().on(LevelState::END, &figure, &SkelObject::dispose);
    figure.playState(state, [&figure] { figure.dispose(); });
}

} // namespace hollyfen
