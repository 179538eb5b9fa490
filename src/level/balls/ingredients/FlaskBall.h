#pragma once

#include "level/balls/ingredients/IngredientBall.h"

namespace hollyfen {

// Breaks when a power or the pick reaches it. What is left of it is collected as shivers.
class FlaskBall : public IngredientBall {
public:
    int shiversType() const { return shiversType_; }
    void crush();

protected:
    struct Explosion { // particle presets
        const char *smoke, *explosion, *firstShards, *secondShards;
    };
    FlaskBall(int flask, int shivers) : IngredientBall(flask), shiversType_(shivers) {}
    virtual Explosion setupExplosionParticles() const = 0;

private:
    int shiversType_;
};

} // namespace hollyfen
