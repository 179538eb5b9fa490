#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Draws one cell of the mine field. The view does not change the state of the game.
class CellView : public rt::Sprite {
public:
    static constexpr int TOP_LAYER_TYPE_SWAMP = 0, TOP_LAYER_TYPE_LEAVES = 1;
    // Times of the animation of `showHint`, in seconds. The cover of the cell fades out, stays transparent for DELAY_TIME, and
    // fades in again.
    static constexpr double HIDE_TIME = 0.5, DELAY_TIME = 1.6, SHOW_TIME = 0.5;
    static constexpr double TIME_SHOW_HINT = HIDE_TIME + DELAY_TIME + SHOW_TIME;

    void setTopLayer(int kind) { coverType_ = kind; } // selects the kind of cover; must be called before `updateView`
    void updatePos(int column, int row, double scale = 1);
    void updateView(bool isMine, bool isClosed, int adjacentMines);
    void updateParamView(bool isMine, bool isClosed, int adjacentMines); // like `updateView`, but does not redraw

    // Removes the cover with an animation, and then calls `uncovered`. If the cell has no cover, this function does nothing, and
    // `uncovered` is never called.
    void animateOpen(std::function<void()> uncovered);
    void showHint(); // makes the cover transparent for a short time; used by the tambourine booster
    void showBomb() { letStarsJumpOut(); }
    void explode();
    void createBomb();

    bool isClose() const { return closed_; }
    rt::Point posOnField() const { return posOnField_; }
    rt::Point centrePointIn(const rt::DisplayObject& space) const;
    // Reacts only to touches inside the cell's square. A closed cell is covered by reeds or leaves, which can extend beyond the
    // square. These parts do not react.
    rt::DisplayObject* hitTest(rt::Point local) override;

private:
    using Layer = rt::Weak<rt::DisplayObject>;

    void redraw();
    void createCover();
    void createMineCountText();
    void createTouchQuad();
    void letStarsJumpOut() const;

    Layer cover_, mineCountText_, grass_, bombIcon_, cherryBomb_, touchQuad_;
    rt::Point posOnField_;
    int coverType_ = TOP_LAYER_TYPE_SWAMP, adjacentMines_ = 0;
    bool hasMine_ = false, closed_ = true;
};

} // namespace hollyfen
