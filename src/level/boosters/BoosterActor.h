#pragma once

#include "level/animations/Effect.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

class BubbleCell;
class SkelObject;

// The layer for the cursors and actors, above the level and its panel.
rt::Sprite& boosterLayer();
rt::Point screenPointOf(rt::Point inField); // returns a position in boosterLayer()
rt::Point screenPointOf(const BubbleCell& cell);

// Base class for the animation of a booster. While it plays, the player cannot leave the level and the screen does not rotate.
// Both are allowed again when the animation or the level ends.
class BoosterActor : public Effect {
public:
    static bool boosterPlay(); // true while a booster acts on the field

protected:
    void beginPlay(); // stops the countdown
    void endPlay();   // the countdown may stay stopped until the player's next touch
    void holdOrientation();
    void onLeave() override;
    // Plays one state of the figure and then disposes it. The figure may end before or after this actor, but never after the
    // level.
    static void playOnce(SkelObject& figure, const char* state);

private:
    bool playing_ = false, holdsOrientation_ = false;
};

} // namespace hollyfen
