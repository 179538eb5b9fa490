#pragma once

#include "level/animations/Effect.h"
#include "runtime/display/DisplayObject.h"

namespace hollyfen {

class BubbleCell;
class BubbleField;

// Something that the boss throws at a cell. It is invisible until launch() is called. Then it flies along a curve, changes the
// cell and sends COMPLETE.
class BossShot : public Effect {
public:
    enum class Kind { RedFlower, StoneFlower, Leaves, Swamp, Web, CherryBomb, Cloud, Removal };

    static constexpr int CHERRY_BOMB_TIMER_MIN = 10;
    // The length of the longest flight in pixels, from (20, 30) to the far corner of the field.
    static constexpr int DISTANCE_TO_LAST_CELL = 767;

    // `code`: the overlay that the shot puts on the cell, or the code of the cherry bomb.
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

    BubbleField& field_; // destroyed with the level, like its cells and this shot
    BubbleCell& cell_;
    Kind kind_;
    int code_;
    rt::DisplayPtr picture_;
};

} // namespace hollyfen
