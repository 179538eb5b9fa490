#include "tutorial/ShadowMask.h"

#include "base/Dim.h"
#include "runtime/display/Picture.h"
#include "runtime/gpu/Texture.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr double alphaWithoutHoles = 0.6, alphaWithHoles = 0.7; // how dark the overlay is: 0 is invisible, 1 is black
constexpr int extraSize = 10; // the darkened area is larger than the screen by this number of interface units
constexpr double rectangleBlur = 2, circleBlur = 0.4;
// The holes are drawn at a higher resolution than the darkened area. Otherwise, a dark line would remain between adjacent holes.
constexpr int holeResolutionFactor = 2;

constexpr rt::Color black = 0;
using HoleShape = ShadowMask::HoleShape;

// The tutorial darkens the screen with an overlay. It has holes with soft edges, through which the player sees the highlighted
// objects. Draws this overlay. `width` and `height` are its size in pixels. `holes` contains areas in interface units.
rt::Bitmap drawShade(int width, int height, const std::vector<rt::Rect>& holes, HoleShape shape) {
    // First, draw the shapes of all holes into a bitmap of their own, which has a higher resolution than the overlay.
    rt::Bitmap holeShapes(width * holeResolutionFactor, height * holeResolutionFactor);
    constexpr double shapePixelsPerUnit = ShadowMask::SCALE_BG * holeResolutionFactor;
    for (const rt::Rect& hole : holes) {
        const rt::Rect area = rt::Matrix{.a = shapePixelsPerUnit, .d = shapePixelsPerUnit}.transformedBounds(hole); // in pixels
        if (shape == HoleShape::Circle)
            holeShapes.fillCircle(area.centre(), ShadowMask::squareAround(area).width / 2, black);
        else
            holeShapes.fillRect(area, black);
    }

    // Make the edges of the holes soft.
    const double blur = (shape == HoleShape::Circle ? circleBlur : rectangleBlur) * holeResolutionFactor;
    holeShapes.blur(blur, blur);

    // Then fill the overlay with half-transparent black, and erase the shapes from it.
    rt::Bitmap shade(width, height);
    shade.fill(black, alphaWithHoles);
    constexpr double shrink = 1.0 / holeResolutionFactor; // scales the shapes down to the resolution of the overlay
    shade.erase(holeShapes, {.a = shrink, .d = shrink});  // the colour of the shapes does not matter here, only their opacity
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
        return shade->setAlpha(alphaWithoutHoles);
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
