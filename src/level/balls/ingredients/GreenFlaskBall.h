#pragma once

#include "level/balls/ingredients/FlaskBall.h"
#include "toolkit/particles/ParticlesPreset.h"

namespace hollyfen {

// The drops of a green flask turn pieces into vegetables that the level asks for.
class GreenFlaskBall : public FlaskBall {
public:
    GreenFlaskBall() : FlaskBall(BallType::FLASK_GREEN, BallType::SHIVERS_GREEN) {}

protected:
    Explosion setupExplosionParticles() const override {
        return {ParticlesPreset::FLASH_GREEN, ParticlesPreset::NUCLEAR_EXPLOSION_GREEN, ParticlesPreset::SHARDS_GREEN_1,
                ParticlesPreset::SHARDS_GREEN_2};
    }
};

} // namespace hollyfen
