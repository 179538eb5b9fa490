/*
 * Turns a crushed flask into shivers by changing its type: red for FLASK_RED, otherwise green.
 */
#pragma once

#include "games/bubble/balls/ingredients/IngredientBall.h"

namespace hollyfen {

// Not built yet.
class FlaskBall : public IngredientBall {
public:
    void crush() { type = type == BallType::FLASK_RED ? BallType::SHIVERS_RED : BallType::SHIVERS_GREEN; }
};

} // namespace hollyfen
