#pragma once

#include "level/boosters/ManualBooster.h"

#include <vector>

namespace hollyfen {

class BaseBall;

// The cat booster: a cat lands hard on a piece. Then all pieces of the same type fall to the bottom of the field.
class BoosterCat : public ManualBooster {
public:
    void applyToCell(BubbleCell* target) override;
    // Returns the cells with the pieces of the chosen type, column by column.
    const std::vector<BubbleCell*>& affectedCells() const { return affectedCells_; }

private:
    void jump();
    void dropPieces();
    void dropPiece(BaseBall& piece);
    void onPiecesLanded();

    std::vector<BubbleCell*> affectedCells_;
    int fallingPieceCount_ = 0;
};

} // namespace hollyfen
