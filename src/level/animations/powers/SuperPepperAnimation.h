#pragma once

#include "level/animations/SpreadProjectilesAnimation.h"

namespace hollyfen {

// The power of the super pepper: seeds fly to some pieces, which then become bombs.
class SuperPepperAnimation : public SpreadProjectilesAnimation {
public:
    using SpreadProjectilesAnimation::SpreadProjectilesAnimation;
    void start() override;

protected:
    rt::TexturePtr getProjectileTexture() const override;
    const char* getTailParticlesPresetID() const override { return "BlueMistyTrain"; }
    const char* getEpicentreBoomPresetID() const override { return "BlueSeedsBoom"; }
};

} // namespace hollyfen
