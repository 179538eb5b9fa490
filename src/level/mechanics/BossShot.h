#pragma once

#include "level/animations/Effect.h"
#include "runtime/display/DisplayObject.h"

namespace hollyfen {

class BubbleCell;
class BubbleField;

// Something that the boss throws at a cell: an obstacle, or spores that remove a piece. The shot sends COMPLETE when it has taken
// effect.
class BossShot : public Effect {
public:
    enum class Kind { RedFlower, StoneFlower, Leaves, Swamp, Web, CherryBomb, Cloud, SporeCloud };

    static constexpr int CHERRY_BOMB_TIMER_MIN = 10;
    // A flight over this distance, in pixels, takes 800 ms. Shorter flights take less time.
    static constexpr int DISTANCE_TO_LAST_CELL = 767;

    // `code`: code of the overlay or cherry bomb that the shot puts into the cell. Not used for Kind::SporeCloud.
    BossShot(BubbleField& field, BubbleCell& cell, Kind kind, int code = 0)
        : field_(field), cell_(cell), kind_(kind), obstacleCode_(code) {}
    void launch(rt::Point stagePoint);

private:
    rt::DisplayObjectPtr addPicture(rt::Point at, double rotation) const;
    rt::DisplayObjectPtr makePicture() const;
    double endScale() const;
    void flyToCellFrom(rt::Point start);
    void leaveTrail();
    void onShootTraectoryComplete();
    void removePiece();

    BubbleField& field_; // stays valid, because the field and this shot both end with the level
    BubbleCell& cell_;
    Kind kind_;
    int obstacleCode_;
    rt::DisplayObjectPtr picture_;
};

} // namespace hollyfen
