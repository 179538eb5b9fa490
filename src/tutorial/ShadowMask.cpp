#include "tutorial/ShadowMask.h"

#include "base/Dim.h"
#include "runtime/display/Picture.h"
#include "runtime/gpu/Texture.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr double shadeAlphaWithoutHoles = 0.6, shadeAlphaWithHoles = 0.7; // how dark the overlay is: 0 is invisible, 1 is black
constexpr int extraSize = 10; // the darkened area is larger than the screen by this number of interface units
constexpr double rectangleBlur = 4, circleBlur = 0.8; // how soft the edges of the holes are

constexpr rt::Color black = 0;
using HoleShape = ShadowMask::HoleShape;

rt::Matrix scaledBy(double factor) { return {.a = factor, .d = factor}; }

// Draws the dark overlay of the tutorial. It has holes with soft edges, through which the player sees the highlighted objects.
// `width` and `height` are the size of the overlay in its own pixels. `holes` are areas of the screen.
rt::Bitmap drawShade(int width, int height, const std::vector<rt::Rect>& holes, HoleShape shape) {
    // Draw the holes into a bitmap of their own. It has twice the resolution of the overlay. Otherwise, a dark line would remain
    // between adjacent holes.
    rt::Bitmap holeShapes(2 * width, 2 * height);
    const rt::Matrix screenToBitmap = scaledBy(2 * ShadowMask::SCALE_BG);
    for (const rt::Rect& hole : holes) {
        const rt::Rect area = screenToBitmap.transformedBounds(hole);
        const double radius = std::max(area.width, area.height) / 2;
        if (shape == HoleShape::Circle)
            holeShapes.fillCircle(area.centre(), radius, black);
        else
            holeShapes.fillRect(area, black);
    }

    // Make the edges of the holes soft.
    const double blur = shape == HoleShape::Circle ? circleBlur : rectangleBlur;
    holeShapes.blur(blur, blur);

    // Fill the overlay with half-transparent black, and cut the holes out of it.
    rt::Bitmap shade(width, height);
    shade.fill(black, shadeAlphaWithHoles);
    shade.erase(holeShapes, scaledBy(0.5)); // from the resolution of the holes to the resolution of the overlay
    return shade;
}

} // namespace

void ShadowMask::createBGforObject(const std::vector<rt::Rect>& holes) { build(holes, HoleShape::Rectangle); }
void ShadowMask::createBG_Circle(const std::vector<rt::Rect>& holes) { build(holes, HoleShape::Circle); }

rt::Rect ShadowMask::squareAround(const rt::Rect& bounds) {
    return rt::Rect{bounds.centre().x, bounds.centre().y}.grown(std::max(bounds.width, bounds.height) / 2);
}

// Darkens the screen, except for the areas `holes`. The tutorial highlights objects in this way.
void ShadowMask::build(const std::vector<rt::Rect>& holes, HoleShape shape) {
    cleanTexturesBG(); // removes the previous overlay

    // Without holes, a single dark rectangle covers the whole screen.
    if (holes.empty()) {
        const auto shade = add(rt::make<rt::Quad>(Dim::W_S + extraSize, Dim::H_S + extraSize, black));
        return shade->setAlpha(shadeAlphaWithoutHoles);
    }

    // Otherwise, draw the overlay into a small bitmap. One of its pixels covers 5 x 5 interface units.
    const int width = int((Dim::W_S + extraSize) * SCALE_BG), height = int((Dim::H_S + extraSize) * SCALE_BG);
    const auto draw = [=] { return drawShade(width, height, holes, shape); };
    const rt::TexturePtr texture = rt::Texture::fromBitmap(draw());
    texture->onRestore([draw](const rt::Texture& lost) { lost.upload(draw()); }); // the graphics card can lose its textures

    // Show the bitmap, enlarged to the size of the screen.
    add(rt::make<rt::Picture>(texture))->setScale(1 / SCALE_BG);
}

} // namespace hollyfen
