#include "level/animations/mushroom/MushroomBlast.h"

#include "assets/Root3dAsset.h"
#include "data/FieldMeasures.h"
#include "level/LevelPictures.h"
#include "level/animations/PlayedClip.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Random.h"

#include <cmath>
#include <numbers>

namespace hollyfen {

namespace {

constexpr double blastRadius = FieldMeasures::CELL_SIZE;
constexpr double grownPuffScale = 2, minRotation = 0.2 * std::numbers::pi;

} // namespace

void MushroomBlast::start() {
    for (int i = 0; i < look_.puffCount; ++i) {
        const auto puff = add(centredPicture(textureOf(Root3dAsset::ATLAS_PARTICLES, look_.picture), {}));
        const double angle = 2 * std::numbers::pi * i / look_.puffCount;
        rt::Tween& flight = rt::clock().tween(puff.get(), look_.seconds, rt::Ease::OutQuad);
        flight.moveTo(blastRadius * std::cos(angle), blastRadius * std::sin(angle));
        if (look_.puffsGrow) flight.scaleTo(grownPuffScale).rotateTo(rt::visualRandom().between(minRotation, 2 * minRotation));
        rt::clock().tween(puff.get(), look_.fadeSeconds).alphaTo(0).delay(look_.seconds - look_.fadeSeconds);
    }
    rt::timers().after(look_.seconds * 1000, this, [this] {
        dispatch(COMPLETE);
        dispose();
    });
}

} // namespace hollyfen
