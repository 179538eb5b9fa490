#pragma once

#include "level/animations/Effect.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

class BubbleCell;
class SkelObject;

// Returns the display object to which booster cursors and booster animations are added, so that they appear in front of the level
// and its panel.
rt::Sprite& boosterLayer();
rt::Point pointInBoosterLayer(rt::Point inField);
rt::Point pointInBoosterLayer(const BubbleCell& cell);

// Base class for the animation of a booster. While the animation plays, the player cannot leave the level.
class BoosterEffect : public Effect {
public:
    static bool boosterPlay(); // true while any booster animation plays

protected:
    void markAnimationAsStarted(); // must be called when the animation begins; also stops the countdown of a timed level
    void
    markAnimationAsEnded(); // must be called when the animation ends; the countdown usually continues at the player's next touch
    void keepScreenFromRotating(); // until this animation or the level ends
    void onShutDown() override;
    // Plays the animation `state` of the figure and then disposes the figure, even if this BoosterEffect ends earlier.
    static void playOnce(SkelObject& figure, const char* state);

private:
    bool isPlaying_ = false, keepsScreenFromRotating_ = false;
};

} // namespace hollyfen
