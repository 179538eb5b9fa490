#pragma once

#include "play/PlayedLevel.h"

#include <set>

namespace hollyfen {

// What an attentive player sees in a move: its own matches and the special pieces that they fire, not what falls afterwards.
class MoveJudge {
public:
    static constexpr double URGENT = 20; // from here on a move saves the level; nobody overlooks that

    MoveJudge(const BubbleField& field, const LevelPlayer::Move& move);
    double worth() const { return worth_; }

    static double danger(const BubbleField& field, const BaseBall& piece, BubblePosition at); // of a cherry bomb or bug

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
    CellGrid swapped_; // only its pieces are where they will be: grounds and overlays are asked of the field
    Places matched_, taken_, knocked_;
    double worth_ = 0;
};

} // namespace hollyfen
