#pragma once

#include "level/animations/Effect.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

class BubbleCell;
class SkelObject;

// Where cursors and actors are shown: over the level and its panel.
rt::Sprite& boosterLayer();
rt::Point screenPointOf(rt::Point inField); // in that layer
rt::Point screenPointOf(const BubbleCell& cell);

// A booster while it plays. Until it has ended the level cannot be left, and the screen does not turn; a level that ends first
// gives both back.
class BoosterActor : public Effect {
public:
    static bool boosterPlay(); // one acts on the field

protected:
    void beginPlay(); // stops the countdown
    void endPlay();   // lets it run again
    void holdOrientation();
    void onLeave() override;
    // Plays one state and goes, sooner or later than its actor, and with the level at the latest.
    static void playOnce(SkelObject& figure, const char* state);

private:
    bool playing_ = false, holdsOrientation_ = false;
};

} // namespace hollyfen
