#pragma once

#include "level/animations/SpreadProjectilesAnimation.h"

#include <map>

namespace hollyfen {

// Clouds out of an opened box: bright ones with a rainbow behind them, dark ones out of the bad box.
class BoxExplosionAnimation : public SpreadProjectilesAnimation {
public:
    BoxExplosionAnimation(BubbleCell& epicentre, std::optional<Positions> affected, bool good = true)
        : SpreadProjectilesAnimation(epicentre, std::move(affected)), good_(good) {}
    void start() override;

protected:
    rt::TexturePtr getProjectileTexture() const override;
    const char* getTailParticlesPresetID() const override { return good_ ? "rainbow" : "bad_cloud"; }
    void throwProjectile(const rt::TexturePtr& picture, rt::Point to) override;
    void onProjectileMoveUpdateHandler(rt::DisplayObject& projectile) override;
    void onProjectileFallCompleteHandler(rt::DisplayObject& projectile) override;

private:
    const bool good_;
    std::map<const rt::DisplayObject*, rt::Point> lastPlaces_; // of the flying ones
};

} // namespace hollyfen
