#include "level/hud/BoilerLiquid.h"

#include "assets/Root3dAsset.h"
#include "level/AtlasTextures.h"
#include "runtime/anim/FrameClip.h"

#include <cmath>

namespace hollyfen {

namespace {
constexpr const char* maskLayout = "BoilerMask";
constexpr double framesPerSecond = 12, glideSeconds = 1;
constexpr int waveHeight = 5; // the waves in the animation rise above the juice by this number of units
} // namespace

// Called once, when a level opens. Creates the juice in the jar that displays the score. The jar is still empty.
void BoilerLiquid::onCreated() {
    // Give the juice the shape of the jar. The mask is a picture of this shape.
    mask_ = UIParser::loadLayoutRecord(maskLayout); // the destructor releases it
    width_ = mask_->texture->width();
    height_ = mask_->texture->height();
    setFilter(rt::Filter::masked(mask_->texture));
    setClip(rt::Rect{0, 0, width_, height_}); // hides the juice below and beside the jar

    // Add the moving juice below the bottom of the jar. Only its waves reach into the jar. fillTo() lets it rise.
    juice_ = add(rt::make<rt::FrameClip>(framesOf(Root3dAsset::ATLAS_CRYSTALS_MAIN, "boiler"), framesPerSecond));
    juice_->setPosition(-1, height_ - waveHeight); // -1: the picture of the juice is wider than the mask on both sides
    rt::clock().add(*juice_);                      // starts the animation
}

BoilerLiquid::~BoilerLiquid() { UIParser::releaseLayout(maskLayout); }

void BoilerLiquid::fillTo(double share) {
    const double surfaceY = std::trunc(height_ - share * height_ - waveHeight);
    rt::clock().removeTweens(juice_.get());
    rt::clock().tween(juice_.get(), glideSeconds, rt::Ease::OutQuad).moveYTo(surfaceY);
}

double BoilerLiquid::surfaceY() const { return juice_->y(); }

} // namespace hollyfen
