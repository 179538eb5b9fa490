#pragma once

#include "play/PlayedLevel.h"

#include <set>

namespace hollyfen {

// Rates a move as an attentive player would: by its own matches and the special pieces that they fire, not by what falls
// afterwards.
class MoveJudge {
public:
    static constexpr double URGENT = 20; // a move worth at least this much saves the level, so the player never overlooks it

    MoveJudge(const BubbleField& field, const LevelPlayer::Move& move);
    double worth() const { return worth_; }

    // how urgent it is to remove a cherry bomb or bug; 0 for other pieces
    static double danger(const BubbleField& field, const BaseBall& piece, BubblePosition at);

private:
    using Places = std::set<std::pair<int, int>>;

    const BallPtr& pieceAt(BubblePosition at) const { return swapped_[at.y][at.x]->ball(); }
    void match(const BubbleCombination& combination);
    void take(BubblePosition at);
    void fire(const BaseBall& piece, BubblePosition at);
    void blast(BubblePosition at);
    void knock(BubblePosition at);
    double worthOfCover(const BubbleCell& cell) const;
    double worthToIngredients(BubblePosition gap) const;
    int wayOut(BubblePosition at) const;

    const BubbleField& field_;
    CellGrid swapped_; // only the pieces are swapped; read grounds and overlays from `field_`
    Places matched_, taken_, knocked_;
    double worth_ = 0;
};

} // namespace hollyfen
