#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

class Booster;
class SkelObject;

// The cursor for a selected booster in the minesweeper mini-game. Only the magic wand and the locust are visible.
class BoosterCursorView : public rt::Sprite {
public:
    explicit BoosterCursorView(const Booster& booster);
    rt::DisplayObject* cursorImage() const { return childAt(0); }

    static constexpr double LOCUST_AHEAD = 300;

    // Creates the animated figure of the magic wand or the locust; null for other boosters.
    // `locustAhead`: number of pixels by which the locust is moved to the right.
    static rt::SpritePtr makeFigure(int booster, double locustAhead);
    // Gives `actor` the position and size of the cursor's figure.
    static void morphInto(SkelObject& actor);

protected:
    void created() override;

private:
    const int booster_;
};

} // namespace hollyfen
