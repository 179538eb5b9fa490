#include "level/cells/CloudCell.h"

#include "assets/Root3dAsset.h"
#include "base/PivotPoint.h"
#include "data/CellType.h"
#include "level/LevelPictures.h"
#include "runtime/anim/FrameClip.h"
#include "runtime/anim/Timers.h"
#include "runtime/data/Random.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

#include <numbers>

namespace hollyfen {

namespace {

constexpr LevelPictures pictures(Root3dAsset::ATLAS_CLOUD);

constexpr double cloudScale = 0.9, cloudX = 2, rainCloudX = 4;
// Each cloud starts its animation after a random multiple of `delayStep` milliseconds, so that the clouds do not all change at
// the same time.
constexpr int delayStep = 300, delayStepCount = 20;

constexpr double flashFrameRate = 15, flashPause = 2000;
constexpr double fadeSeconds = 1;
constexpr double haloOffset = -14, haloSeconds = 7;
constexpr double raindropChance = 0.015;
constexpr rt::Rect raindropArea{39.5, 71, 50, 10};

rt::PicturePtr makeAtlasPicture(const char* name) { return rt::make<rt::Picture>(pictures.texture(name)); }

void fadeOutAndIn(rt::Picture& picture) {
    rt::clock().tween(&picture, fadeSeconds).alphaTo(0).repeatForever().alternateDirection();
}

} // namespace

void CloudCell::onCreated() {
    cloud_ = add(rt::make<rt::Sprite>());
    cloud_->setTouchable(false);
    cloud_->setScale(cloudScale);
    cloud_->setX(cloudX);
    const double startDelay = delayStep * rt::visualRandom().integerBelow(delayStepCount);
    switch (cellType_) {
    case CellType::CLOUD_1: return buildLightningCloud(startDelay);
    case CellType::CLOUD_2: return buildRainCloud(startDelay);
    case CellType::CLOUD_3: return buildSunnyCloud(startDelay);
    default: return;
    }
}

// The cloud's tweens and timers belong to its images, so they end when the images are disposed.
void CloudCell::destroy() { cloud_->dispose(); }

// Plays the clip of a flash of lightning again and again, with a pause after each flash.
void CloudCell::buildLightningCloud(double startDelay) {
    rt::FrameClip* const clip = cloud_->add(rt::make<rt::FrameClip>(pictures.frames("anim"), flashFrameRate)).get();
    clip->setLoop(false);
    const auto flash = [clip] {
        rt::clock().add(*clip);
        clip->play();
    };
    clip->on(rt::FrameClip::COMPLETE, clip, [clip, flash] {
        rt::clock().remove(*clip);
        rt::timers().afterMilliseconds(flashPause, clip, flash);
    });
    rt::timers().afterMilliseconds(startDelay, clip, flash);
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

void CloudCell::buildSunnyCloud(double startDelay) {
    const auto halo = cloud_->add(makeAtlasPicture("light"));
    halo->setPosition(haloOffset, haloOffset);
    PivotPoint::center(*halo);
    rt::clock().tween(halo.get(), haloSeconds).rotateTo(2 * std::numbers::pi).repeatForever();
    cloud_->add(makeAtlasPicture("tucha_00_cloud_3"));
    rt::Picture* const top = cloud_->add(makeAtlasPicture("tucha_01_cloud_3")).get();
    top->setBlend(rt::Blend::Screen); // the texture is a glow; with normal blending it would look like a stain on the cloud
    rt::timers().afterMilliseconds(startDelay, top, [top] { fadeOutAndIn(*top); });
}

} // namespace hollyfen
