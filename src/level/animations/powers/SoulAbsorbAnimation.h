#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

namespace hollyfen {

// Shows how a match creates a special piece: the other pieces of the match fly into the special piece.
class SoulAbsorbAnimation : public SuperPowerAnimation {
public:
    static constexpr double ABSORB_TIME_DEFAULT = 0.3; // seconds
    SoulAbsorbAnimation(BubbleCell& epicentre, std::vector<BallPtr> parts, double seconds = ABSORB_TIME_DEFAULT);
    void start(); // if `parts` is empty, COMPLETE is sent in the next game step

private:
    void absorbPiece(const BallPtr& piece);
    void cleanUpAfter(int milliseconds, const BallPtr& specialPiece);
    void finishIfNoPieceMoves(const BallPtr& specialPiece);
    bool isInTopLayer(const BallPtr& piece) const;
    bool isAnyPieceMoving(const BallPtr& specialPiece) const;
    void putSpecialPieceBack(const BallPtr& piece);

    std::vector<BallPtr> absorbedPieces_;
    double absorbSeconds_;
};

} // namespace hollyfen
