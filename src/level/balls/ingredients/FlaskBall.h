#pragma once

#include "level/balls/ingredients/IngredientBall.h"

namespace hollyfen {

// A flask breaks when it is hit by a special piece or by the pick booster. The type of the flask then changes to shiversType(),
// and the shards are collected as a piece of this type.
class FlaskBall : public IngredientBall {
public:
    int shiversType() const { return shiversType_; }
    void crush();

protected:
    struct Explosion { // names of particle presets
        const char *smoke, *explosion, *firstShards, *secondShards;
    };
    FlaskBall(int flask, int shivers) : IngredientBall(flask), shiversType_(shivers) {}
    virtual Explosion setupExplosionParticles() const = 0;

private:
    int shiversType_;
};

} // namespace hollyfen
