#pragma once

#include "level/AtlasTextures.h"
#include "level/animations/FlaskExplosionAnimation.h"

namespace hollyfen {

// The explosion of a green flask, whose potion helps the player.
class GreenFlaskExplosionAnimation : public FlaskExplosionAnimation {
public:
    using FlaskExplosionAnimation::FlaskExplosionAnimation;

protected:
    rt::TexturePtr getProjectileTexture() const override { return textureOf("AtlasParticles", "drops/green"); }
    const char* getTailParticlesPresetID() const override { return "greenSpray"; }
    const char* getEpicentreBoomPresetID() const override { return "smokeGreem"; }
    const char* getSplashPresetID() const override { return "nuclearExplosionGreen"; }
};

} // namespace hollyfen
