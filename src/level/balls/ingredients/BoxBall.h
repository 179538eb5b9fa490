#pragma once

#include "level/balls/ingredients/IngredientBall.h"

namespace hollyfen {

// Matches beside it crack it; at the fourth crack it opens. Not built yet.
class BoxBall : public IngredientBall {
public:
    explicit BoxBall(int boxType) { type = boxType; }
    void update() { ++currentState; }
    bool needActivate() const { return currentState >= 4; }
    bool wasActivated() const { return activated_; }
    void activate() { activated_ = true; }
    void crush() { activate(); }

private:
    bool activated_ = false;
};

} // namespace hollyfen
