#pragma once

#include "level/balls/ingredients/IngredientBall.h"

namespace hollyfen {

// A pepperbox only leaves the field when it falls out of an exit. Special pieces and boosters cannot remove it.
class PepperboxBall : public IngredientBall {
public:
    PepperboxBall() : IngredientBall(BallType::PEPPERBOX) {}
    bool isPepperbox() const override { return true; }
};

} // namespace hollyfen
