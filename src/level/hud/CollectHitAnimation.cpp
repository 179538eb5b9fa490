#include "level/hud/CollectHitAnimation.h"

#include "assets/Root3dAsset.h"
#include "level/AtlasTextures.h"
#include "runtime/anim/Clock.h"
#include "toolkit/particles/ParticleManager.h"
#include "toolkit/particles/ParticlesPreset.h"

namespace hollyfen {

namespace {
constexpr double holderScale = 0.4, maxSplashScale = 2.5;
}

// Prepares the splash that the player sees behind `icon` when a collected item arrives there. `icon` shows a target of the level,
// for example a tomato. Nothing is visible yet: start() puts the splash into the holder, and the holder behind the icon.
CollectHitAnimation::CollectHitAnimation(rt::Sprite& icon)
    : icon_(&icon), splashHolder_(rt::make<rt::Sprite>()),
      splash_(rt::make<rt::Picture>(textureOf(Root3dAsset::ATLAS_PARTICLES, "collectHit/splash"))) {
    // The splash will grow from its centre.
    const rt::Point centre = splash_->localBounds().centre();
    splash_->setPivot(centre.x, centre.y);
    // The holder gives the splash the right size and place.
    splashHolder_->setScale(holderScale);
    splashHolder_->setPosition(icon.x(), icon.y());
    splashHolder_->setTouchable(false);
}

CollectHitAnimation::~CollectHitAnimation() { splashHolder_->dispose(); }

// Called when a collected item arrives at the icon of its target, for example a tomato. Shows a splash behind the icon.
void CollectHitAnimation::start() {
    // Do nothing if the previous splash is still visible, or if the icon has been removed.
    if (isPlaying_ || !icon_ || !icon_->parent()) return;
    isPlaying_ = true;

    // Put the splash behind the icon. An object that is added last lies in front, so add the icon again.
    rt::Sprite& place = *icon_->parent();
    place.add(splashHolder_);
    splashHolder_->add(splash_);
    place.add(icon_->sharedPointer<rt::Sprite>());

    // Let the splash grow. Then sparkles appear, and the splash shrinks again.
    splash_->setScale(1);
    rt::clock().tween(splash_.get(), ANIMATION_TIME / 2).scaleTo(maxSplashScale).onComplete(this, [this] { showSparkles(); });
}

void CollectHitAnimation::showSparkles() {
    ParticleManager::createParticles(*splashHolder_, ParticlesPreset::COLLECT_HIT_SPARKLES, splash_->x(), splash_->y());
    rt::clock().tween(splash_.get(), ANIMATION_TIME / 2).scaleTo(1).onComplete(this, [this] {
        splash_->removeFromParent(); // the sparkles are still visible, because they are separate children of `splashHolder_`
        isPlaying_ = false;
    });
}

} // namespace hollyfen
