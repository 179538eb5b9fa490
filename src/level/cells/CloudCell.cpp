#include "level/cells/CloudCell.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "data/CellType.h"
#include "level/AtlasTextures.h"
#include "runtime/anim/FrameClip.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Random.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <numbers>

namespace hollyfen {

namespace {

constexpr AtlasTextures pictures(Root3dAsset::ATLAS_CLOUD);

constexpr double cloudScale = 0.9, cloudX = 2, rainCloudX = 4;
// Each cloud starts its animation after a random multiple of `delayStep` milliseconds, so that the clouds do not all change at
// the same time.
constexpr int delayStep = 300, delayStepCount = 20;

constexpr double lightningFrameRate = 15, lightningPause = 2000;
constexpr double fadeSeconds = 1;
constexpr double haloOffset = -14, haloTurnSeconds = 7;
constexpr double raindropChance = 0.015;
constexpr rt::Rect raindropArea{39.5, 71, 50, 10};

rt::PicturePtr makeAtlasPicture(const char* name) { return rt::make<rt::Picture>(pictures.texture(name)); }

void fadeOutAndIn(rt::Picture& picture) {
    rt::clock().tween(&picture, fadeSeconds).alphaTo(0).repeatForever().alternateDirection();
}

} // namespace

// Called when a cloud appears on a cell, or when a hit has changed it. Creates the cloud's pictures. A cloud first has lightning,
// then rain, and then sun.
void CloudCell::onCreated() {
    // Create a container for the pictures.
    cloud_ = add(rt::make<rt::Sprite>());
    cloud_->setTouchable(false);
    cloud_->setScale(cloudScale);
    cloud_->setX(cloudX);

    // Start the animation after a random time of up to six seconds. Otherwise, all clouds would change at the same time.
    const double startDelay = delayStep * rt::visualRandom().integerBelow(delayStepCount); // milliseconds
    switch (cellType_) {
    case CellType::CLOUD_1: return buildLightningCloud(startDelay);
    case CellType::CLOUD_2: return buildRainCloud(startDelay);
    case CellType::CLOUD_3: return buildSunnyCloud(startDelay);
    default: return;
    }
}

// The cloud's tweens and timers belong to its images, so they end when the images are disposed.
void CloudCell::destroy() { cloud_->dispose(); }

// Creates a cloud with lightning. The cloud flashes again and again, with a pause of two seconds after each flash. `startDelay`:
// milliseconds until the first flash.
void CloudCell::buildLightningCloud(double startDelay) {
    // Create the animation of one flash. Until it starts, it shows its first picture.
    rt::FrameClip* const clip = cloud_->add(rt::make<rt::FrameClip>(pictures.frames("anim"), lightningFrameRate)).get();
    clip->setLoop(false);

    // Plays the animation once.
    const auto flash = [clip] {
        rt::clock().add(*clip); // the animation only runs while the clock contains it
        clip->play();
    };

    // After each flash, wait for two seconds, and flash again.
    clip->on(rt::FrameClip::COMPLETE, clip, [clip, flash] {
        rt::clock().remove(*clip);
        rt::timers().afterMilliseconds(lightningPause, clip, flash);
    });

    rt::timers().afterMilliseconds(startDelay, clip, flash); // the first flash
}

// Shows two pictures of the cloud on top of each other. The upper picture fades out and in again, so the cloud seems to change.
void CloudCell::buildRainCloud(double startDelay) {
    cloud_->setX(rainCloudX);
    cloud_->add(makeAtlasPicture("tucha_01_cloud_2"));
    rt::Picture* const top = cloud_->add(makeAtlasPicture("tucha_00_cloud_2")).get();
    rt::timers().afterMilliseconds(startDelay, top, [top] { fadeOutAndIn(*top); });
    cloud_->on(FRAME, this, &CloudCell::emitRaindrops);
}

void CloudCell::emitRaindrops() {
    if (!rt::visualRandom().chance(raindropChance)) return;
    const double x = raindropArea.x + raindropArea.width * rt::visualRandom().fraction();
    const double y = raindropArea.y + raindropArea.height * rt::visualRandom().fraction();
    ParticleManager::createParticles(*cloud_, ParticlesPreset::CLOUD_DROP_WATER, x, y);
}

// Creates a cloud with the sun behind it. The sun's rays rotate, and a glow on the cloud fades out and in again and again.
// `startDelay`: milliseconds until the glow begins to fade.
void CloudCell::buildSunnyCloud(double startDelay) {
    // Add the rays of the sun. They need seven seconds for a full turn.
    const auto halo = cloud_->add(makeAtlasPicture("light"));
    halo->setPosition(haloOffset, haloOffset);
    PivotPoint::center(*halo); // lets the rays rotate around their middle
    rt::clock().tween(halo.get(), haloTurnSeconds).rotateTo(2 * std::numbers::pi).repeatForever();

    // Add the cloud in front of the rays, and the glow in front of the cloud.
    cloud_->add(makeAtlasPicture("tucha_00_cloud_3"));
    rt::Picture* const top = cloud_->add(makeAtlasPicture("tucha_01_cloud_3")).get();
    top->setBlend(rt::Blend::Screen); // the glow makes the cloud brighter; with normal blending, it would look like a stain
    rt::timers().afterMilliseconds(startDelay, top, [top] { fadeOutAndIn(*top); });
}

} // namespace hollyfen
