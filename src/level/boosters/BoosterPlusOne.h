#pragma once

#include "level/boosters/BoosterActor.h"
#include "level/field/BubbleActionVO.h"

#include <deque>

namespace hollyfen {

class SkelBuben;

// A tambourine calls rain over the darkened field. Every piece that counts for a target is worth one more from then on. The field
// is locked until the tambourine has left.
class BoosterPlusOne : public BoosterActor {
public:
    static constexpr int TIME_SHOW = 2000; // milliseconds

    void applyBooster(const std::vector<BallPtr>& pieces); // handles the pieces in this order; does nothing without pieces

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
