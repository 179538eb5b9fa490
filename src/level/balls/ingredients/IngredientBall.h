#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

// Base class of pepperboxes, flasks and boxes. Ingredients cannot be matched. They leave the field at the exit cells, or at the
// lowest cells if the level has no exits.
class IngredientBall : public BaseBall {
public:
    explicit IngredientBall(int ingredient) { type = ingredient; }

    bool isFallen = false; // true if the ingredient has reached an exit
    int getSuperPowerType() const override { return type; }
    bool isIngredient() const override { return true; }
    void collect() override;
    void finishFalling(); // lets the ingredient fly to its counter

protected:
    void emitParticles(std::initializer_list<const char*> presets); // from the piece's centre
    void burst();                                                   // enlarges and fades out the piece

private:
    void onArrivalAtCounter();

    bool isLeavingField_ = false;
};

} // namespace hollyfen
