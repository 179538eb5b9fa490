#pragma once

#include "level/balls/ingredients/IngredientBall.h"

namespace hollyfen {

// Not built yet.
class PepperboxBall : public IngredientBall {
public:
    bool isPepperbox() const override { return true; }
};

} // namespace hollyfen
