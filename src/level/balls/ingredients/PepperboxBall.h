#pragma once

#include "level/balls/ingredients/IngredientBall.h"

namespace hollyfen {

// It only falls; no power or booster takes it.
class PepperboxBall : public IngredientBall {
public:
    PepperboxBall() : IngredientBall(BallType::PEPPERBOX) {}
    bool isPepperbox() const override { return true; }
};

} // namespace hollyfen
