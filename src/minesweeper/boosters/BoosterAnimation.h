#pragma once

#include "minesweeper/field/BaseCell.h"

namespace hollyfen {

class SkelObject;

// Shows the animation of a booster in front of the mine field, and then disposes itself.
class BoosterAnimation : public rt::Sprite {
public:
    using Apply = std::function<void(const BaseCell::List&)>;
    // At the end of the animation, calls `apply` with `cells`. Must be called after this object has been added to its parent.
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
