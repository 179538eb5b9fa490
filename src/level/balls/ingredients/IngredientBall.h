#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

// A piece that never matches and is brought to the bottom of the field. It leaves once: by a collect or by its own flight,
// whichever comes first.
class IngredientBall : public BaseBall {
public:
    explicit IngredientBall(int ingredient) { type = ingredient; }

    bool isFallen = false; // on its way out of the field
    int getSuperPowerType() const override { return type; }
    bool isIngredient() const override { return true; }
    void collect(int delay = 0) override;
    void finishFalling(); // flies to its counter

protected:
    void emit(std::initializer_list<const char*> presets); // particles, from its middle
    void burst();                                          // fades and grows

private:
    void onFallComplete();

    bool leaving_ = false;
};

} // namespace hollyfen
