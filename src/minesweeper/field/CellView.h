#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// Draws one cell of the mine field. A view never changes the state of the game. It only reports when the cover of an opened cell
// is gone.
class CellView : public rt::Sprite {
public:
    static constexpr int TOP_LAYER_TYPE_SWAMP = 0, TOP_LAYER_TYPE_LEAVES = 1;
    // A hint fades the cover out, waits, and fades the cover in again. Times in seconds.
    static constexpr double HIDE_TIME = 0.5, DELAY_TIME = 1.6, SHOW_TIME = 0.5;
    static constexpr double TIME_SHOW_HINT = HIDE_TIME + DELAY_TIME + SHOW_TIME;

    void setTopLayer(int kind) { coverKind_ = kind; } // only affects covers that are created later
    void updatePos(int column, int row, double scale = 1);
    void updateView(bool isMine, bool isClosed, int adjacentMines);
    void updateParamView(bool isMine, bool isClosed, int adjacentMines); // like `updateView`, but does not redraw

    // Does nothing if there is no cover; `uncovered` is not called then.
    void animateOpen(std::function<void()> uncovered);
    void showHint(); // makes the cover transparent for a short time
    void showBomb() { releaseStars(); }
    void explode();
    void createBomb();

    bool isClose() const { return closed_; }
    rt::Point posOnField() const { return posOnField_; }
    rt::Point centreIn(const rt::DisplayObject& space) const;
    // Only hits the cell's square, not parts of the cover outside it.
    rt::DisplayObject* hitTest(rt::Point local) override;

private:
    using Layer = rt::Weak<rt::DisplayObject>;

    void redraw();
    void createCover();
    void createNumber();
    void createTouchQuad();
    void releaseStars() const;

    Layer cover_, number_, grass_, bombIcon_, cherry_, touchQuad_;
    rt::Point posOnField_;
    int coverKind_ = TOP_LAYER_TYPE_SWAMP, adjacentMines_ = 0;
    bool mine_ = false, closed_ = true;
};

} // namespace hollyfen
