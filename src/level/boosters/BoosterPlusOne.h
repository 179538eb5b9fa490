#pragma once

#include "level/boosters/BoosterActor.h"
#include "level/field/BubbleActionVO.h"

#include <deque>

namespace hollyfen {

class SkelBuben;

// The "plus one" booster: a tambourine calls rain over the darkened field. The rain raises the value of all pieces that count
// towards a level target by one. The field is locked until the tambourine has disappeared.
class BoosterPlusOne : public BoosterActor {
public:
    static constexpr int TIME_SHOW = 2000; // milliseconds

    void applyBooster(const std::vector<BallPtr>& pieces); // raises the value of these pieces, one after the other

private:
    void layVeil();
    void thunder();
    void serveNext();
    void destroy();

    std::deque<BallPtr> waiting_;
    rt::SpritePtr drops_;
    rt::DisplayPtr veil_;
    std::shared_ptr<SkelBuben> tambourine_;
};

} // namespace hollyfen
