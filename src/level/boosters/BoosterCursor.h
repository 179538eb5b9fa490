#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

class Booster;
class BubbleCell;

// The cursor that shows the selected booster over the cell at which the player aims. Each time the player selects a booster, a
// new cursor is created.
class BoosterCursor : public rt::Sprite {
public:
    explicit BoosterCursor(const Booster& booster, double framesPerSecond = 15);
    void show(); // lets the cursor appear and then move to a cell near the middle of the field
    void hide() { dispose(); }
    void moveToCell(BubbleCell* cell); // moves the cursor to this cell; null: to the cursor's start cell, see firstCell()
    BubbleCell* cell() const { return cell_; }

protected:
    void onCreated() override;

private:
    rt::DisplayObjectPtr makePicture() const;
    BubbleCell* firstCell() const;
    void leaveTrail();
    rt::SpritePtr addTrailLayer();
    void chooseLessonTarget();
    void glideToCell();
    void onShown();
    void onResize();

    const int boosterId_;
    const std::string atlas_;
    const double framesPerSecond_;
    BubbleCell* cell_ = nullptr;
    const BubbleCell* glideTarget_ = nullptr; // the cell to which the cursor has moved or is moving
    std::shared_ptr<rt::Tween> glideTween_;
};

} // namespace hollyfen
