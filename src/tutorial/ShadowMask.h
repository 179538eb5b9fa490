#pragma once

#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// The shade over the whole screen, with soft holes. It holds one picture at a time, and each build replaces it. Holes are given
// in interface units; without any the shade is a plain one, a little lighter.
class ShadowMask : public rt::Sprite {
public:
    static constexpr double SCALE_BG = 0.2; // pixels of its picture for one unit

    void createBGforObject(const std::vector<rt::Rect>& holes);
    void createBG_Circle(const std::vector<rt::Rect>& holes); // each the circle in the square that squareAround() gives
    void cleanTexturesBG() { removeChildren(true); }

    static rt::Rect squareAround(const rt::Rect& bounds);

private:
    void build(const std::vector<rt::Rect>& holes, bool round);
};

} // namespace hollyfen
