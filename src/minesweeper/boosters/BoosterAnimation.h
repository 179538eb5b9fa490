#pragma once

#include "minesweeper/field/BaseCell.h"

namespace hollyfen {

class SkelObject;

// Shows the animation of a booster in front of the mine field. At the end of the animation, this object disposes itself and calls
// `apply`, which applies the booster's effect to `cells`. If the booster has no animation or `cells` is empty, `apply` is called
// immediately. If this object is destroyed during the animation, `apply` is never called.
class BoosterAnimation : public rt::Sprite {
public:
    using Apply = std::function<void(const BaseCell::List&)>;
    // Starts the animation. Must be called after this object has been added to its parent.
    void startAnimation(int booster, Apply apply, BaseCell::List cells);

private:
    void startHit();
    void startJump();
    void playCatJump();
    void play(const std::shared_ptr<SkelObject>& figure, rt::Point place, const char* state, std::function<void()> atEnd = {});
    void finish();
    CellView& aim() const { return cells_.front()->view(); }

    Apply apply_;
    BaseCell::List cells_;
};

} // namespace hollyfen
