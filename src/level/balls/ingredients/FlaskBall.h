#pragma once

#include "level/balls/ingredients/IngredientBall.h"

namespace hollyfen {

// Not built yet.
class FlaskBall : public IngredientBall {
public:
    int shiversType() const {
        return type == BallType::FLASK_RED ? BallType::SHIVERS_RED : BallType::SHIVERS_GREEN;
    } // what it breaks into
    void crush() { type = shiversType(); }
};

} // namespace hollyfen
