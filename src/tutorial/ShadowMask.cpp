#include "tutorial/ShadowMask.h"

#include "base/Dim.h"
#include "runtime/display/Picture.h"
#include "runtime/gpu/Texture.h"

#include <algorithm>

namespace hollyfen {

namespace {

constexpr double plainAlpha = 0.6, alphaWithHoles = 0.7;
constexpr int plainExtraSize = 5, extraSize = 10; // the darkened area is larger than the screen by this number of interface units
constexpr double squareBlur = 2, roundBlur = 0.4;
// The holes are drawn at a higher resolution than the darkened area. Otherwise, a dark line would remain between adjacent holes.
constexpr int holeResolutionFactor = 2;

rt::Bitmap drawShade(int width, int height, const std::vector<rt::Rect>& holes, bool round) {
    constexpr double scale = ShadowMask::SCALE_BG * holeResolutionFactor;
    rt::Bitmap shapes(width * holeResolutionFactor, height * holeResolutionFactor);
    for (const rt::Rect& hole : holes) {
        const rt::Rect area = rt::Matrix{.a = scale, .d = scale}.transformedBounds(hole);
        if (round)
            shapes.fillCircle(area.centre(), ShadowMask::squareAround(area).width / 2, 0);
        else
            shapes.fillRect(area, 0);
    }
    const double blur = (round ? roundBlur : squareBlur) * holeResolutionFactor;
    shapes.blur(blur, blur);
    rt::Bitmap shade(width, height);
    shade.fill(0, alphaWithHoles);
    shade.erase(shapes, {.a = 1.0 / holeResolutionFactor, .d = 1.0 / holeResolutionFactor});
    return shade;
}

} // namespace

void ShadowMask::createBGforObject(const std::vector<rt::Rect>& holes) { build(holes, false); }
void ShadowMask::createBG_Circle(const std::vector<rt::Rect>& holes) { build(holes, true); }

rt::Rect ShadowMask::squareAround(const rt::Rect& bounds) {
    return rt::Rect{bounds.centre().x, bounds.centre().y}.grown(std::max(bounds.width, bounds.height) / 2);
}

void ShadowMask::build(const std::vector<rt::Rect>& holes, bool round) {
    cleanTexturesBG();
    if (holes.empty()) {
        const int more = round ? extraSize : plainExtraSize;
        return add(rt::make<rt::Quad>(Dim::W_S + more, Dim::H_S + more, 0))->setAlpha(plainAlpha);
    }
    const int width = int((Dim::W_S + extraSize) * SCALE_BG), height = int((Dim::H_S + extraSize) * SCALE_BG);
    const auto draw = [=] { return drawShade(width, height, holes, round); };
    const rt::TexturePtr texture = rt::Texture::fromBitmap(draw());
    texture->onRestore([draw](const rt::Texture& lost) { lost.upload(draw()); });
    add(rt::make<rt::Picture>(texture))->setScale(1 / SCALE_BG);
}

} // namespace hollyfen
