#pragma once

#include "runtime/display/Geometry.h"
#include "runtime/gpu/Texture.h"

#include <array>
#include <memory>

namespace rt {

enum class Blend { Normal, None, Add, Screen, Multiply, Erase };

// Changes the colours of an object and its children, or masks them with the alpha of a texture.
struct Filter {
    // Colour matrix: rows R G B A, columns r g b a 1; the input has straight alpha and values from 0 to 1.
    std::array<float, 20> colors;
    TexturePtr mask;                                          // stretched over the object's bounds
    static std::shared_ptr<Filter> saturation(double amount); // -1: grey, 0: unchanged, 1: twice as saturated
    static std::shared_ptr<Filter> tint(Color color, double amount = 1);
    static std::shared_ptr<Filter> masked(TexturePtr mask);
    static std::shared_ptr<Filter> identity();
};
using FilterPtr = std::shared_ptr<Filter>;

} // namespace rt
