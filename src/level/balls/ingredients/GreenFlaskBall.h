#pragma once

#include "level/balls/ingredients/FlaskBall.h"
#include "toolkit/particles/ParticlesPreset.h"

namespace hollyfen {

// When a green flask breaks, its drops turn other pieces into vegetables that are targets of the level.
class GreenFlaskBall : public FlaskBall {
public:
    GreenFlaskBall() : FlaskBall(BallType::FLASK_GREEN, BallType::SHIVERS_GREEN) {}

protected:
    ExplosionPresets setupExplosionParticles() const override {
        return {ParticlesPreset::FLASH_GREEN, ParticlesPreset::NUCLEAR_EXPLOSION_GREEN, ParticlesPreset::SHARDS_GREEN_1,
                ParticlesPreset::SHARDS_GREEN_2};
    }
};

} // namespace hollyfen
