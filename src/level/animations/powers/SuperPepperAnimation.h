#pragma once

#include "level/animations/SpreadProjectilesAnimation.h"

namespace hollyfen {

// Throws seeds that turn pieces into bombs.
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
