#include "level/cells/GlassGround.h"

#include "assets/Root3dAsset.h"
#include "level/AtlasTextures.h"
#include "runtime/anim/Clock.h"
#include "runtime/data/Random.h"

namespace hollyfen {

namespace {

constexpr AtlasTextures pictures(Root3dAsset::ATLAS_CRYSTALS_MAIN);

struct GlassLook {
    const char *middlePicture, *topPicture; // pictures that are drawn over the glass plate; null: none
    double y, scale;
};
constexpr GlassLook glassLooks[] = {
    // for the stages 1 to 4
    {nullptr, nullptr, -5, 1},
    {"glass_2/glass_20", "glass_2/glass_21", -5, 1},
    {"glass_3/glass_30", "glass_3/glass_31", -3, 0.98},
    {"glass_4/glass_40", nullptr, -3, 0.98},
};
constexpr double glassX = -5;

constexpr double fadeSeconds = 1, maxDelaySeconds = 10, maxAlpha = 0.5;

} // namespace

void GlassGround::onCreated() {
    const GlassLook& look = glassLooks[crackStage_ - 1];
    setPosition(glassX, look.y);
    setScale(look.scale);
    add(rt::make<rt::Picture>(pictures.texture("glass_1/glass_10")));
    if (look.middlePicture) add(rt::make<rt::Picture>(pictures.texture(look.middlePicture)));
    if (look.topPicture) shimmer(*add(rt::make<rt::Picture>(pictures.texture(look.topPicture))));
}

// The glass on a cell has reflections. `top` is their picture. Lets them appear and disappear again and again.
void GlassGround::shimmer(rt::DisplayObject& top) {
    top.setBlend(rt::Blend::Add); // makes the glass brighter
    top.setAlpha(0);              // invisible at first

    // Start after a random time of up to ten seconds, so that the cells do not shimmer at the same time.
    rt::clock()
        .tween(&top, fadeSeconds, rt::Ease::InQuad)
        .alphaTo(maxAlpha)
        .delay(maxDelaySeconds * rt::visualRandom().fraction())
        .repeatForever()
        .alternateDirection(); // every second time, the reflections fade out
}

} // namespace hollyfen
