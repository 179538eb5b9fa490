#pragma once

#include "runtime/display/Sprite.h"

#include <vector>

namespace hollyfen {

// Darkens the whole screen except for some holes with soft edges. The holes are given in interface units.
class ShadowMask : public rt::Sprite {
public:
    static constexpr double SCALE_BG = 0.2; // texture pixels per interface unit
    enum class HoleShape { Rectangle, Circle };

    void createBGforObject(const std::vector<rt::Rect>& holes);
    // Makes a round hole at the centre of each rectangle. The hole's diameter is the longer side of the rectangle.
    void createBG_Circle(const std::vector<rt::Rect>& holes);
    void cleanTexturesBG() { disposeChildren(); }

    static rt::Rect squareAround(const rt::Rect& bounds);

private:
    void build(const std::vector<rt::Rect>& holes, HoleShape shape);
};

} // namespace hollyfen
