#pragma once

#include "level/boosters/BoosterActor.h"
#include "level/field/BubbleActionVO.h"

#include <deque>

namespace hollyfen {

class SkelBuben;

// The "plus one" booster: a tambourine calls rain, which raises the value of all pieces that are level targets. The field is
// locked while the tambourine is visible.
class BoosterPlusOne : public BoosterActor {
public:
    static constexpr int TIME_SHOW = 2000; // milliseconds

    void applyBooster(const std::vector<BallPtr>& pieces); // adds one to the value of each piece, one piece after another

private:
    void showVeil();
    void beatTambourine();
    void raiseValueOfNextPiece();
    void destroy();

    std::deque<BallPtr> waitingPieces_;
    rt::SpritePtr drops_;
    rt::DisplayPtr veil_;
    std::shared_ptr<SkelBuben> tambourine_;
};

} // namespace hollyfen
