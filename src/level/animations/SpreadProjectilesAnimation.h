#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"
#include "runtime/display/Picture.h"

namespace hollyfen {

// Throws a projectile from the epicentre to every affected cell. All projectiles land at the same time.
class SpreadProjectilesAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;
    virtual void start() { throwProjectilesLater(); }

protected:
    static constexpr double FLY_TIME = 0.8; // seconds
    void throwProjectilesLater();

    virtual rt::TexturePtr getProjectileTexture() const = 0;
    virtual void throwProjectile(const rt::TexturePtr& picture, rt::Point to);
    virtual void onProjectileMoveUpdateHandler(rt::DisplayObject& projectile);
    virtual void onProjectileFallCompleteHandler(rt::DisplayObject& projectile);
    // The following two functions return the name of a particle preset, or null if there are no particles.
    virtual const char* getTailParticlesPresetID() const { return nullptr; }
    virtual const char* getEpicentreBoomPresetID() const { return nullptr; }

    static void emitParticles(rt::Sprite& layer, const char* preset, rt::Point at, double rotation = 0);

private:
    void throwAllProjectiles();

    int flyingProjectileCount_ = 0;
};

} // namespace hollyfen
