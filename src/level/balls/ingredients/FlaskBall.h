#pragma once

#include "level/balls/ingredients/IngredientBall.h"

namespace hollyfen {

// A flask breaks when a special piece or the magic wand hits it. The shards count as one collected piece of the type
// shiversType().
class FlaskBall : public IngredientBall {
public:
    int shiversType() const { return shiversType_; }
    void crush();

protected:
    struct ExplosionPresets {
        const char *smoke, *explosion, *shards, *moreShards;
    };
    FlaskBall(int flask, int shivers) : IngredientBall(flask), shiversType_(shivers) {}
    virtual ExplosionPresets setupExplosionParticles() const = 0;

private:
    int shiversType_;
};

} // namespace hollyfen
