#pragma once

#include "level/boosters/ManualBooster.h"

#include <vector>

namespace hollyfen {

class BaseBall;

// Lands on its cell so hard that all pieces of that kind tumble to the bottom of the field.
class BoosterCat : public ManualBooster {
public:
    void applyToCell(BubbleCell* target) override;
    const std::vector<BubbleCell*>& affectedCells() const { return affectedCells_; } // column order

private:
    void jump();
    void dropPieces();
    void drop(BaseBall& piece);
    void land();

    std::vector<BubbleCell*> affectedCells_;
    int falling_ = 0;
};

} // namespace hollyfen
