#pragma once

#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// Darkens the whole screen except for some holes with soft edges. The holes are given in interface units. If there are no holes,
// the screen is darkened slightly less. Each call of createBGforObject() or createBG_Circle() replaces the previous holes.
class ShadowMask : public rt::Sprite {
public:
    static constexpr double SCALE_BG = 0.2; // texture pixels per interface unit

    void createBGforObject(const std::vector<rt::Rect>& holes);
    void createBG_Circle(const std::vector<rt::Rect>& holes); // each hole is a circle inside squareAround(hole)
    void cleanTexturesBG() { removeChildren(true); }

    static rt::Rect squareAround(const rt::Rect& bounds);

private:
    void build(const std::vector<rt::Rect>& holes, bool round);
};

} // namespace hollyfen
