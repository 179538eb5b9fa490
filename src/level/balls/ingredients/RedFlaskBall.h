#pragma once

#include "level/balls/ingredients/FlaskBall.h"
#include "toolkit/particles/ParticlesPreset.h"

namespace hollyfen {

// When a red flask breaks, its drops turn other pieces into cherry bombs, or cover them with swamp.
class RedFlaskBall : public FlaskBall {
public:
    RedFlaskBall() : FlaskBall(BallType::FLASK_RED, BallType::SHIVERS_RED) {}

protected:
    ExplosionPresets setupExplosionParticles() const override {
        return {ParticlesPreset::FLASH_RED, ParticlesPreset::NUCLEAR_EXPLOSION_RED, ParticlesPreset::SHARDS_RED_1,
                ParticlesPreset::SHARDS_RED_2};
    }
};

} // namespace hollyfen
