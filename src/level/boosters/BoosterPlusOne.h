#pragma once

#include "level/boosters/BoosterEffect.h"
#include "level/field/BubbleActionVO.h"

#include <deque>

namespace hollyfen {

class SkelBuben;

// The "plus one" booster: a tambourine calls rain, which raises the value of all pieces that are level targets. The field is
// locked while the tambourine is visible.
class BoosterPlusOne : public BoosterEffect {
public:
    static constexpr int TIME_SHOW = 2000; // milliseconds

    void applyBooster(const std::vector<BallPtr>& pieces); // adds one to the value of each piece, one piece after another

private:
    void darkenField();
    void letRaindropsFall();
    void beatTambourine();
    void raiseValueOfNextPiece();
    void finish();

    std::deque<BallPtr> waitingPieces_;
    rt::SpritePtr raindrops_;
    rt::DisplayObjectPtr darkOverlay_;
    std::shared_ptr<SkelBuben> tambourine_;
};

} // namespace hollyfen
