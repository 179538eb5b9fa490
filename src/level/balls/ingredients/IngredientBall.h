#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

// A piece that is brought to the bottom of the field. Not built yet.
class IngredientBall : public BaseBall {
public:
    bool isFallen = false; // on its way out of the field
    int getSuperPowerType() const override { return type; }
    bool isIngredient() const override { return true; }
    void finishFalling() {
        if (!disposed()) remove();
    }
};

} // namespace hollyfen
