#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

class Booster;
class SkelObject;

// The cursor for a selected booster in the mini-game. It shows the magic wand or the locust; for all other boosters it is empty.
// Its position is the point at which the booster is aimed.
class BoosterCursorView : public rt::Sprite {
public:
    explicit BoosterCursorView(const Booster& booster);
    rt::DisplayObject* cursorImage() const { return childAt(0); }

    static constexpr double LOCUST_AHEAD = 300;

    // Creates the animated figure of the magic wand or the locust. Returns null for all other boosters. The locust is moved to
    // the right by `locustAhead` pixels.
    static rt::SpritePtr makeFigure(int booster, double locustAhead);
    // Moves `actor` to the place of the cursor's figure and gives it the same size. From there, `actor` returns to its own place
    // and size within a moment. So the cursor seems to turn into `actor`.
    static void handOver(SkelObject& actor);

protected:
    void created() override;

private:
    const int booster_;
};

} // namespace hollyfen
