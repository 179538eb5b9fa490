#pragma once

#include "level/balls/ingredients/IngredientBall.h"

namespace hollyfen {

class BoxBallIcon;

// A box gets one crack for each matched piece beside it. The box opens after three cracks, or when a special piece or the magic
// wand hits it.
class BoxBall : public IngredientBall {
public:
    static constexpr int BOX_OPEN_STATE = 4;

    using IngredientBall::IngredientBall;
    std::shared_ptr<BallImage> draw(const std::string& animation, int subtype = BallType::INHERIT) override;
    void addCrack(); // adds one crack
    void redraw();
    bool needActivate() const { return currentState >= BOX_OPEN_STATE; }
    bool wasActivated() const { return activated_; }
    void activate() { activated_ = true; }
    void crush();

protected:
    void onCreated() override;

private:
    void placeIcon();
    void raiseDust();

    std::shared_ptr<BoxBallIcon> icon_;
    bool activated_ = false;
};

} // namespace hollyfen
