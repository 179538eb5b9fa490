#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

class Booster;
class SkelObject;

// The wand or the locust as the mini-game's cursor; its origin is the spot that it points at. Other boosters have no picture.
class BoosterCursorView : public rt::Sprite {
public:
    explicit BoosterCursorView(const Booster& booster);
    rt::DisplayObject* cursorImage() const { return childAt(0); }

    static constexpr double LOCUST_AHEAD = 300;

    // Comes in and then idles; the locust sits so far to the right. None for other boosters.
    static rt::SpritePtr makeFigure(int booster, double locustAhead);
    // The one that acts begins where that figure hovers, which leaves now, and glides to its own place and size.
    static void handOver(SkelObject& actor);

protected:
    void created() override;

private:
    const int booster_;
};

} // namespace hollyfen
