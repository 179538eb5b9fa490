#include "level/animations/mushroom/MushroomSpurtSpores.h"

#include "assets/Root3dAsset.h"
#include "level/LevelPictures.h"
#include "runtime/anim/Clock.h"
#include "runtime/display/Picture.h"

namespace hollyfen {

namespace {
constexpr double overshootFactor = 1.2, fadeDelaySeconds = 0.25, fadeSeconds = 0.35;
}

void MushroomSpurtSpores::start() {
    setTouchable(false);
    const std::string pictureName = "mushroom/sporesSpurt" + std::to_string(spurtID);
    const auto jet = add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_PARTICLES, pictureName)));
    jet->setPivot(0, jet->height() / 2);
    jet->setScaleX(START_LENGTH * TEX_SCALE_SPURT);
    jet->setScaleY(START_THICKNESS * TEX_SCALE_SPURT);
    rt::clock()
        .tween(jet.get(), ANIMATION_TIME, rt::Ease::OutQuad)
        .widthTo(overshootFactor * distance_)
        .scaleYTo(TEX_SCALE_SPURT)
        .onComplete([this] { dispatch(COMPLETE); });
    rt::clock().tween(jet.get(), fadeSeconds).alphaTo(0).delay(fadeDelaySeconds).onComplete([this] { dispose(); });
}

} // namespace hollyfen
