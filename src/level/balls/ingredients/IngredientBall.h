#pragma once

#include "level/balls/BaseBall.h"

namespace hollyfen {

// A piece that cannot be matched. The player has to bring it to the bottom of the field. It leaves the field through collect() or
// finishFalling(), whichever is called first.
class IngredientBall : public BaseBall {
public:
    explicit IngredientBall(int ingredient) { type = ingredient; }

    bool isFallen = false; // the piece has reached the bottom and leaves the field
    int getSuperPowerType() const override { return type; }
    bool isIngredient() const override { return true; }
    void collect(int delay = 0) override;
    void finishFalling(); // lets the piece fly to its counter

protected:
    void emit(std::initializer_list<const char*> presets); // emits particles from the piece's centre
    void burst();                                          // enlarges and fades out the piece

private:
    void onFallComplete();

    bool leaving_ = false;
};

} // namespace hollyfen
