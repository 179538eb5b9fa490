#include "level/balls/creatures/CherryBombFire.h"

#include "app/Main.h"
#include "assets/Root3dAsset.h"
#include "level/AtlasTextures.h"
#include "level/animations/PlayedClip.h"
#include "runtime/data/Random.h"
#include "toolkit/particles/SafeBlendMode.h"

#include <numbers>

namespace hollyfen {

namespace {

constexpr double flameScale = 0.3, glowScale = 0.5, glowAlpha = 0.2;
constexpr double smallestScale = 0.8, largestScale = 1.6;
constexpr int highFrameRate = 40;

} // namespace

void CherryBombFire::onCreated() {
    setTouchable(false);
    on(ADDED_TO_STAGE, this, &CherryBombFire::lightFlame);
    on(REMOVED_FROM_STAGE, this, &CherryBombFire::extinguish);
}

// Called when the burning fuse of a cherry bomb appears on the screen. Creates the pictures of the flame, and lets it flicker.
void CherryBombFire::lightFlame() {
    off(ADDED_TO_STAGE, this); // this function must not be called a second time

    // The flame consists of two pictures: the flame itself, and a larger, almost transparent copy as its glow.
    const rt::TexturePtr flame = textureOf(Root3dAsset::ATLAS_PARTICLES, "CherryBomb_fire");
    flame_ = add(rt::make<rt::Sprite>());
    flame_->add(makeCentredPicture(flame, {}, flameScale));
    const auto glow = flame_->add(makeCentredPicture(flame, {}, glowScale));
    glow->setAlpha(glowAlpha);
    glow->setBlend(SafeBlendMode::ADD);

    // flicker() changes the flame in each frame. If the game shows many frames per second, every second frame is enough.
    flickersEverySecondFrame_ = Main::targetFrameRate > highFrameRate;
    on(FRAME, this, &CherryBombFire::flicker);
}

void CherryBombFire::flicker() {
    if (flickersNow_) {
        flame_->setScale(rt::visualRandom().between(smallestScale, largestScale));
        flame_->setRotation(rt::visualRandom().between(0, std::numbers::pi));
    }
    if (flickersEverySecondFrame_) flickersNow_ = !flickersNow_;
}

void CherryBombFire::extinguish() {
    removeAllListeners();
    if (const auto holder = std::exchange(flame_, nullptr)) holder->dispose();
}

} // namespace hollyfen
