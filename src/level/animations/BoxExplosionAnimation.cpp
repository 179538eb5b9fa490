#include "level/animations/BoxExplosionAnimation.h"

#include "level/AtlasTextures.h"
#include "level/animations/PlayedClip.h"
#include "level/balls/ingredients/BoxBall.h"
#include "level/field/BubbleField.h"

#include <cmath>

namespace hollyfen {

namespace {
constexpr double cloudScale = 0.6;
}

void BoxExplosionAnimation::start() {
    throwProjectilesLater();
    if (const auto box = std::dynamic_pointer_cast<BoxBall>(epicentre_.ball())) box->crush();
}

rt::TexturePtr BoxExplosionAnimation::getProjectileTexture() const {
    return textureOf("AtlasParticles", throwsBrightClouds_ ? "mist/mistGreenOrange" : "smoke/bad_cloud");
}

// Called for each cell that an opened box affects. Lets a cloud fly from the box to this cell. `picture`: the picture of the
// cloud.
void BoxExplosionAnimation::throwProjectile(const rt::TexturePtr& picture, rt::Point to) {
    // Create the cloud at the box.
    const rt::Point from = epicentre_.getCenterPoint();
    rt::DisplayObject* const cloud = fieldContainer_.add(makeCentredPicture(picture, from, cloudScale)).get();
    if (throwsBrightClouds_) cloud->setBlend(rt::Blend::Screen); // a good box throws bright clouds, a bad box dark clouds
    lastCloudPositions_[cloud] = from;                           // needed to turn the cloud in the direction of its flight

    // Let the cloud fly in a curve: its vertical speed decreases, but its horizontal speed is constant.
    // onProjectileMoveUpdateHandler() adds a tail to the cloud in every game step.
    animationClock().tween(cloud, FLY_TIME, rt::Ease::OutQuad).moveYTo(to.y);
    animationClock()
        .tween(cloud, FLY_TIME)
        .moveXTo(to.x)
        .onUpdate(callbackWhileAlive([this, cloud] { onProjectileMoveUpdateHandler(*cloud); }))
        .onComplete(this, [this, cloud] { onProjectileFallCompleteHandler(*cloud); });
}

// Called in every game step while the cloud flies. Turns a bright cloud in the direction of its flight, and emits the cloud's
// tail.
void BoxExplosionAnimation::onProjectileMoveUpdateHandler(rt::DisplayObject& cloud) {
    rt::Point& lastPosition = lastCloudPositions_[&cloud];
    const rt::Point movement = cloud.position() - lastPosition;
    if (throwsBrightClouds_ && movement.length() > 0) cloud.setRotation(std::atan2(movement.y, movement.x));
    lastPosition = cloud.position();
    emitParticles(fieldContainer_, getTailParticlesPresetID(), lastPosition, cloud.rotation());
}

void BoxExplosionAnimation::onProjectileFallCompleteHandler(rt::DisplayObject& cloud) {
    emitParticles(fieldContainer_, throwsBrightClouds_ ? "rainbow_splash" : "bad_cloud_splash", cloud.position());
    SpreadProjectilesAnimation::onProjectileFallCompleteHandler(cloud);
}

} // namespace hollyfen
