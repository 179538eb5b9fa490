#pragma once

#include "minesweeper/field/BaseCell.h"

namespace hollyfen {

class SkelObject;

// A booster's figure over the mine field. When it is through it frees itself and has the effect applied; at once where there is
// no figure, or no cell to aim at. Freed before that, it applies nothing.
class BoosterAnimation : public rt::Sprite {
public:
    using Apply = std::function<void(const BaseCell::List&)>;
    void startAnimation(int booster, Apply apply, BaseCell::List cells); // once it has its parent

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
