#pragma once

#include "level/AtlasTextures.h"
#include "level/animations/FlaskExplosionAnimation.h"

namespace hollyfen {

// The explosion of a red flask, whose potion harms the player.
class RedFlaskExplosionAnimation : public FlaskExplosionAnimation {
public:
    using FlaskExplosionAnimation::FlaskExplosionAnimation;

protected:
    rt::TexturePtr getProjectileTexture() const override { return textureOf("AtlasParticles", "drops/red"); }
    const char* getTailParticlesPresetID() const override { return "redSpray"; }
    const char* getEpicentreBoomPresetID() const override { return "smokeRed"; }
    const char* getSplashPresetID() const override { return "nuclearExplosionRed"; }
};

} // namespace hollyfen
