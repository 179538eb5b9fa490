#include "level/hud/CheckmarkCounter.h"

#include "assets/Root3dAsset.h"
#include "level/AtlasTextures.h"
#include "runtime/anim/Clock.h"

namespace hollyfen {

namespace {
constexpr double END_SCALE = 0.12, shrinkSeconds = 0.8, maxShadowScale = 1.2;
constexpr double glowScale = 0.3, maxGlowScale = 2, glowRotation = 0.2;
constexpr double glowGrowSeconds = 0.4, glowShrinkSeconds = 0.5;
} // namespace

void CheckmarkCounter::onCreated() {
    glow_ = addPicture("check_vg_bg");
    glow_->setScale(glowScale);
    shadow_ = addPicture("check_vg_glow");
    shadow_->setBlend(rt::Blend::Screen);
    checkMark_ = addPicture("check_vg_green");
}

rt::PicturePtr CheckmarkCounter::addPicture(const char* name) {
    const auto picture = add(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_ICONS, name)));
    const rt::Point centre = picture->localBounds().centre();
    picture->setPivot(centre.x, centre.y);
    return picture;
}

// Called when the player has met a target of the level. The check mark appears on this target. It shrinks to its normal size,
// while a glow flares up behind it.
void CheckmarkCounter::startAnim() {
    // The three animations run at the same time.
    constexpr auto ease = rt::Ease::OutInQuad;
    rt::Clock& clock = rt::clock();

    // The check mark shrinks.
    clock.tween(checkMark_.get(), shrinkSeconds, ease).scaleTo(END_SCALE);

    // Its shadow grows and fades out. Then a simple picture of a check mark replaces all three pictures, also the glow.
    clock.tween(shadow_.get(), shrinkSeconds, ease).scaleTo(maxShadowScale).alphaTo(0).onComplete(this, [this] {
        showFinalPicture();
    });

    // The glow grows and turns. Then it shrinks again, until the simple picture replaces it.
    clock.tween(glow_.get(), glowGrowSeconds, ease).scaleTo(maxGlowScale).rotateTo(glowRotation).onComplete(this, [this] {
        rt::clock().tween(glow_.get(), glowShrinkSeconds, ease).scaleTo(glowScale).rotateTo(0);
    });
}

void CheckmarkCounter::showFinalPicture() {
    disposeChildren();
    addPicture("check_vg_min");
}

} // namespace hollyfen
