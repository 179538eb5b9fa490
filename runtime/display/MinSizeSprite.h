#pragma once

#include "runtime/display/Sprite.h"

namespace rt {

// A container that covers a fixed area even if it is empty. The player can touch it anywhere in this area, also between its
// children.
class MinSizeSprite : public Sprite {
public:
    MinSizeSprite(double width, double height) : width_(width), height_(height) {}
    double boxWidth() const { return width_; }
    double boxHeight() const { return height_; }
    Rect localBounds() const override;
    DisplayObject* hitTest(Point local) override;

private:
    double width_, height_;
};

} // namespace rt
