#include "level/animations/mushroom/MushroomBlast.h"

#include "assets/Root3dAsset.h"
#include "data/FieldMeasures.h"
#include "level/AtlasTextures.h"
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

// Called when a mushroom bursts, or when a new mushroom appears. Lets small clouds ("puffs") fly apart from one point. `style_`
// describes how they look.
void MushroomBlast::start() {
    for (int i = 0; i < style_.puffCount; ++i) {
        const auto puff = add(makeCentredPicture(textureOf(Root3dAsset::ATLAS_PARTICLES, style_.picture), {}));

        // Let the puff fly outwards. The directions form a circle: with four puffs, for example, there are 90 degrees between
        // them.
        const double angle = 2 * std::numbers::pi * i / style_.puffCount;
        rt::Tween& flight = rt::clock().tween(puff.get(), style_.durationSeconds, rt::Ease::OutQuad);
        flight.moveTo(blastRadius * std::cos(angle), blastRadius * std::sin(angle));

        // Some kinds of puffs also grow and turn during the flight.
        if (style_.puffsGrow) {
            const double rotation = rt::visualRandom().between(minRotation, 2 * minRotation);
            flight.scaleTo(grownPuffScale).rotateTo(rotation);
        }

        // Let the puff fade at the end of its flight.
        rt::clock().tween(puff.get(), style_.fadeSeconds).alphaTo(0).delay(style_.durationSeconds - style_.fadeSeconds);
    }

    // When all puffs have faded, this object removes itself.
    rt::timers().afterMilliseconds(style_.durationSeconds * 1000, this, [this] {
        dispatch(COMPLETE);
        dispose();
    });
}

} // namespace hollyfen
