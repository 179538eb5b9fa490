#include "level/animations/mushroom/MushroomSpurtSpores.h"

#include "assets/Root3dAsset.h"
#include "level/AtlasTextures.h"
#include "runtime/anim/Clock.h"
#include "runtime/display/Picture.h"

namespace hollyfen {

namespace {
constexpr double overshootFactor = 1.2, fadeDelaySeconds = 0.25, fadeSeconds = 0.35;
}

// Called when a mushroom shoots spores at another cell. Lets a jet of spores grow to the right. The caller has rotated this
// object, so that the jet points at the cell.
void MushroomSpurtSpores::start() {
    // Create a short and thin jet.
    setTouchable(false);
    const std::string pictureName = "mushroom/sporesSpurt" + std::to_string(spurtID);
    const auto jet = add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_PARTICLES, pictureName)));
    jet->setPivot(0, jet->height() / 2); // the jet grows from its left end
    jet->setScaleX(START_LENGTH * TEX_SCALE_SPURT);
    jet->setScaleY(START_THICKNESS * TEX_SCALE_SPURT);

    // Let the jet grow until it reaches a little beyond the middle of the cell. Then tell the caller that the spores have
    // arrived.
    rt::clock()
        .tween(jet.get(), ANIMATION_TIME, rt::Ease::OutQuad)
        .widthTo(overshootFactor * distanceToTarget_)
        .scaleYTo(TEX_SCALE_SPURT)
        .onComplete([this] { dispatch(COMPLETE); });

    // The jet begins to fade while it is still growing. When it is invisible, this object removes itself.
    rt::clock().tween(jet.get(), fadeSeconds).alphaTo(0).delay(fadeDelaySeconds).onComplete([this] { dispose(); });
}

} // namespace hollyfen
