#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

class Booster;
class SkelObject;

// The cursor for a selected booster in the minesweeper mini-game. The cursor is invisible for all boosters except the magic wand
// and the locust.
class BoosterCursorView : public rt::Sprite {
public:
    explicit BoosterCursorView(const Booster& booster);
    rt::DisplayObject* cursorImage() const { return childAt(0); }

    static constexpr double LOCUST_OFFSET_X = 300;

    // Creates the animated figure of the magic wand or the locust. Returns null for all other boosters. The locust is moved to
    // the right by `locustAhead` pixels.
    static rt::SpritePtr makeCursorAnimation(int booster, double locustAhead = LOCUST_OFFSET_X);
    // Lets `actor` start with the position and size of the cursor's figure. So the cursor seems to turn into `actor`.
    static void slideInFromCursor(SkelObject& actor);

protected:
    void onCreated() override;

private:
    const int boosterId_;
};

} // namespace hollyfen
