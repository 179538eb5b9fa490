#pragma once

#include "level/balls/ingredients/IngredientBall.h"

namespace hollyfen {

// A pepperbox can only be brought to the bottom. Powers and boosters do not affect it.
class PepperboxBall : public IngredientBall {
public:
    PepperboxBall() : IngredientBall(BallType::PEPPERBOX) {}
    bool isPepperbox() const override { return true; }
};

} // namespace hollyfen
