#pragma once

#include "level/boosters/ManualBooster.h"

#include <vector>

namespace hollyfen {

class BaseBall;

// A cat lands on a cell so hard that all pieces of that cell's type fall to the bottom of the field.
class BoosterCat : public ManualBooster {
public:
    void applyToCell(BubbleCell* target) override;
    const std::vector<BubbleCell*>& affectedCells() const { return affectedCells_; } // in column order

private:
    void jump();
    void dropPieces();
    void drop(BaseBall& piece);
    void land();

    std::vector<BubbleCell*> affectedCells_;
    int falling_ = 0;
};

} // namespace hollyfen
