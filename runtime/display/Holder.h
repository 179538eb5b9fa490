#pragma once

#include "runtime/display/Sprite.h"

namespace rt {

// Has a size and can be touched but shows nothing itself; pictures are put into it.
class Holder : public Sprite {
public:
    Holder(double width, double height) : width_(width), height_(height) {}
    double boxWidth() const { return width_; }
    double boxHeight() const { return height_; }
    Rect localBounds() const override;
    DisplayObject* hitTest(Point local) override;

private:
    double width_, height_;
};

} // namespace rt
