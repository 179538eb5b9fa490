#pragma once

#include "level/balls/ingredients/FlaskBall.h"
#include "toolkit/particles/ParticlesPreset.h"

namespace hollyfen {

// The drops of a red flask turn pieces into cherry bombs, or their cells into swamp.
class RedFlaskBall : public FlaskBall {
public:
    RedFlaskBall() : FlaskBall(BallType::FLASK_RED, BallType::SHIVERS_RED) {}

protected:
    Explosion setupExplosionParticles() const override {
        return {ParticlesPreset::FLASH_RED, ParticlesPreset::NUCLEAR_EXPLOSION_RED, ParticlesPreset::SHARDS_RED_1,
                ParticlesPreset::SHARDS_RED_2};
    }
};

} // namespace hollyfen
