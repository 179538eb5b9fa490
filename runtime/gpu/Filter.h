#pragma once

#include "runtime/display/Geometry.h"
#include "runtime/gpu/Texture.h"

#include <array>
#include <memory>

namespace rt {

enum class Blend { Normal, None, Add, Screen, Multiply, Erase };

// Changes the colours of an object and all below it, or cuts it by the alpha of a picture.
struct Filter {
    std::array<float, 20> colors;                             // rows R G B A, columns r g b a 1; on straight colours, 1 = full
    TexturePtr mask;                                          // stretched over the object's bounds
    static std::shared_ptr<Filter> saturation(double amount); // -1 grey, 0 unchanged, 1 twice as rich
    static std::shared_ptr<Filter> tint(Color color, double amount = 1);
    static std::shared_ptr<Filter> masked(TexturePtr mask);
    static std::shared_ptr<Filter> identity();
};
using FilterPtr = std::shared_ptr<Filter>;

} // namespace rt
