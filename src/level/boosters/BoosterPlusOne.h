#pragma once

#include "level/boosters/BoosterActor.h"
#include "level/field/BubbleActionVO.h"

#include <deque>

namespace hollyfen {

class SkelBuben;

// A tambourine calls the rain over a darkened field, and every piece that counts is worth one more for good. The field is closed
// until the tambourine has gone.
class BoosterPlusOne : public BoosterActor {
public:
    static constexpr int TIME_SHOW = 2000; // milliseconds

    void applyBooster(const std::vector<BallPtr>& pieces); // served in this order; without any nothing happens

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
