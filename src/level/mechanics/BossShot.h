#pragma once

#include "level/animations/Effect.h"
#include "runtime/display/DisplayObject.h"

namespace hollyfen {

class BubbleCell;
class BubbleField;

// One thing that the boss throws at a cell. It waits unseen until it is launched, flies along a curve, and sends COMPLETE once
// the cell has changed.
class BossShot : public Effect {
public:
    enum class Kind { RedFlower, StoneFlower, Leaves, Swamp, Web, CherryBomb, Cloud, Removal };

    static constexpr int CHERRY_BOMB_TIMER_MIN = 10;
    static constexpr int DISTANCE_TO_LAST_CELL = 767; // the longest flight: from (20, 30) to the far corner of the field

    // `code`: the overlay that it lays, or the cherry bomb.
    BossShot(BubbleField& field, BubbleCell& cell, Kind kind, int code = 0)
        : field_(field), cell_(cell), kind_(kind), code_(code) {}
    void launch(rt::Point stagePoint);

private:
    rt::DisplayPtr addPicture(rt::Point at, double rotation) const;
    rt::DisplayPtr makePicture() const;
    double endScale() const;
    void fly(rt::Point start);
    void leaveTrail();
    void onShootTraectoryComplete();
    void removePiece();

    BubbleField& field_; // ends with the level, as its cells and this shot do
    BubbleCell& cell_;
    Kind kind_;
    int code_;
    rt::DisplayPtr picture_;
};

} // namespace hollyfen
