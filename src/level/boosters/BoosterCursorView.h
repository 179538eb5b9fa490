#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

class Booster;
class SkelObject;

// Shows the wand or the locust as the cursor of the mini-game. Its origin is the point at which it aims. Other boosters have no
// picture.
class BoosterCursorView : public rt::Sprite {
public:
    explicit BoosterCursorView(const Booster& booster);
    rt::DisplayObject* cursorImage() const { return childAt(0); }

    static constexpr double LOCUST_AHEAD = 300;

    // Creates a figure that appears and then idles. The locust is moved to the right by `locustAhead`. Returns null for boosters
    // other than the wand and the locust.
    static rt::SpritePtr makeFigure(int booster, double locustAhead);
    // Lets `actor` start at the place and size of the cursor's figure, and glide from there to its own place and size.
    static void handOver(SkelObject& actor);

protected:
    void created() override;

private:
    const int booster_;
};

} // namespace hollyfen
