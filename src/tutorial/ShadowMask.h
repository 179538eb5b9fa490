#pragma once

#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// Darkens the whole screen except for holes with soft edges. Each call of a create function replaces the previous picture. Holes
// are given in interface units. Without holes, the screen is darkened slightly less.
class ShadowMask : public rt::Sprite {
public:
    static constexpr double SCALE_BG = 0.2; // texture pixels per interface unit

    void createBGforObject(const std::vector<rt::Rect>& holes);
    void createBG_Circle(const std::vector<rt::Rect>& holes); // each hole is a circle that fills squareAround()
    void cleanTexturesBG() { removeChildren(true); }

    static rt::Rect squareAround(const rt::Rect& bounds);

private:
    void build(const std::vector<rt::Rect>& holes, bool round);
};

} // namespace hollyfen
