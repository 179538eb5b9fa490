#pragma once

#include "play/PlayedLevel.h"

#include <set>

namespace hollyfen {

// Rates a possible move by its matches and the explosions of matched bombs. Ignores matches that may form when pieces fall later.
class MoveJudge {
public:
    // Removing a cherry bomb or bug that will soon end the level is worth at least this much. The simulated player never
    // overlooks such a move.
    static constexpr double URGENT_RATING = 20;

    MoveJudge(const BubbleField& field, const LevelPlayer::Move& move);
    double rating() const { return rating_; }

    // Returns how urgent it is to remove this piece: above 0 for a cherry bomb or bug, and 0 for all other pieces.
    static double urgency(const BubbleField& field, const BaseBall& piece, BubblePosition at);

private:
    using Places = std::set<std::pair<int, int>>;

    const BallPtr& pieceAt(BubblePosition at) const { return cellsAfterMove_[at.y][at.x]->ball(); }
    void rateIngredientStep(BubblePosition from, BubblePosition to);
    void rateMatch(const BubbleCombination& combination);
    void rateRemoval(BubblePosition at);
    void rateExplosion(const BaseBall& piece, BubblePosition at);
    void rateExplodedCell(BubblePosition at);
    void rateObstacleHit(BubblePosition at);
    double obstacleRating(const BubbleCell& cell) const;
    double ingredientRating(BubblePosition gap) const;
    int distanceToExit(BubblePosition at) const;

    const BubbleField& field_;
    // The field after the move, when the two cells have been swapped. Use this grid only to find pieces. Grounds and obstacles do
    // not move with the pieces, so read them from `field_`.
    CellGrid cellsAfterMove_;
    Places matched_, removed_, hitObstacles_;
    double rating_ = 0;
};

} // namespace hollyfen
