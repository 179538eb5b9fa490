#pragma once

#include "runtime/display/Geometry.h"
#include "runtime/gpu/Texture.h"

#include <array>
#include <memory>

namespace rt {

enum class Blend { Normal, None, Add, Screen, Multiply, Erase };

// Changes the colours of a display object and its children, and can mask them with the alpha of a texture.
struct Filter {
    // A matrix with 4 rows of 5 factors. Each row calculates one channel of the new colour (red, green, blue, alpha):
    //   new channel = f0 * red + f1 * green + f2 * blue + f3 * alpha + f4
    // Channels range from 0 to 1 and are not premultiplied by alpha.
    std::array<float, 20> colorMatrix;
    TexturePtr mask;                                          // stretched over the object's bounds; null: no mask
    static std::shared_ptr<Filter> saturation(double amount); // -1: grey, 0: unchanged, 1: twice as saturated
    static std::shared_ptr<Filter> tint(Color color, double amount = 1);
    static std::shared_ptr<Filter> masked(TexturePtr mask);
    static std::shared_ptr<Filter> neutralFilter();
};
using FilterPtr = std::shared_ptr<Filter>;

} // namespace rt
