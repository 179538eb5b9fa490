#pragma once

#include "minesweeper/field/BaseCell.h"

namespace hollyfen {

class SkelObject;

// Shows the animation of a booster in front of the mine field, and then disposes itself.
class BoosterAnimation : public rt::Sprite {
public:
    using ApplyEffect = std::function<void(const BaseCell::Cells&)>;
    // At the end of the animation, calls `apply` with `cells`. Must be called after this object has been added to its parent.
    void startAnimation(int booster, ApplyEffect apply, BaseCell::Cells cells);

private:
    void startHit();
    void startJump();
    void playCatJump();
    void playFigureAnimation(const std::shared_ptr<SkelObject>& figure, rt::Point place, const char* state,
                             std::function<void()> atEnd = {});
    void finishAndApplyBooster();
    CellView& targetCell() const { return cells_.front()->view(); }

    ApplyEffect applyEffect_;
    BaseCell::Cells cells_;
};

} // namespace hollyfen
