#pragma once

#include "level/animations/powers/SuperPowerAnimation.h"

namespace hollyfen {

// Base class for explosions that throw the surrounding pieces away from the centre.
class ExplodeAnimation : public SuperPowerAnimation {
public:
    using SuperPowerAnimation::SuperPowerAnimation;

protected:
    enum class BlastRange {
        Near, // the pieces land two cells away from the centre
        Far,  // the pieces fly farther, above all those that are close to the centre
    };
    void defineVulnerableItems() override; // reserves plain vegetables and bugs, so that no other animation moves them
    void blastNeighboursFromEpicentre(rt::Point centre, double seconds, BlastRange range = BlastRange::Near);
    static void moveToFront(const BallPtr& piece); // in front of all other pieces
    void moveSurroundingPiecesToFront();
    std::vector<BallPtr> movablePieces() const; // the surrounding pieces that this animation may move

private:
    // Returns the pieces in the affected cells, from the last cell to the first. Frozen pieces are missing, because they cannot
    // move.
    std::vector<BallPtr> surroundingPieces() const;
    static void pushAway(BaseBall& piece, rt::Point centre, double seconds, BlastRange range);
};

} // namespace hollyfen
