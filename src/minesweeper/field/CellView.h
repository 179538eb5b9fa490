#pragma once

#include "runtime/display/Sprite.h"

namespace hollyfen {

// What is seen of one cell. It never changes the game; it only tells when its cover has gone.
class CellView : public rt::Sprite {
public:
    static constexpr int TOP_LAYER_TYPE_SWAMP = 0, TOP_LAYER_TYPE_LEAVES = 1;
    static constexpr double HIDE_TIME = 0.5, DELAY_TIME = 1.6, SHOW_TIME = 0.5; // seconds of a blink
    static constexpr double TIME_SHOW_HINT = HIDE_TIME + DELAY_TIME + SHOW_TIME;

    void setTopLayer(int kind) { coverKind_ = kind; } // of covers made from now on
    void updatePos(int column, int row, double scale = 1);
    void updateView(bool isMine, bool isClosed, int adjacentMines);
    void updateParamView(bool isMine, bool isClosed, int adjacentMines); // without drawing

    void animateOpen(std::function<void()> uncovered); // nothing, and no call, without a cover
    void showHint();                                   // what lies below shines through the cover for a while
    void showBomb() { releaseStars(); }
    void explode();
    void createBomb();

    bool isClose() const { return closed_; }
    rt::Point posOnField() const { return posOnField_; }
    rt::Point centreIn(const rt::DisplayObject& space) const;
    rt::DisplayObject* hitTest(rt::Point local) override; // the square, whatever stands out of it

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
