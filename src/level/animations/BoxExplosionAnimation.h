#pragma once

#include "level/animations/SpreadProjectilesAnimation.h"

#include <map>

namespace hollyfen {

// Lets clouds fly from an opened box to all affected cells. The clouds are bright if the box helps the player (`good`), and
// otherwise dark.
class BoxExplosionAnimation : public SpreadProjectilesAnimation {
public:
    BoxExplosionAnimation(BubbleCell& epicentre, std::optional<Positions> affected, bool good = true)
        : SpreadProjectilesAnimation(epicentre, std::move(affected)), throwsBrightClouds_(good) {}
    void start() override;

protected:
    rt::TexturePtr getProjectileTexture() const override;
    const char* getTailParticlesPresetID() const override { return throwsBrightClouds_ ? "rainbow" : "bad_cloud"; }
    void throwProjectile(const rt::TexturePtr& picture, rt::Point to) override;
    void onProjectileMoveUpdateHandler(rt::DisplayObject& projectile) override;
    void onProjectileFallCompleteHandler(rt::DisplayObject& projectile) override;

private:
    const bool throwsBrightClouds_;
    std::map<const rt::DisplayObject*, rt::Point> lastCloudPositions_; // in the previous game step
};

} // namespace hollyfen
