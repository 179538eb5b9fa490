#pragma once

#include "data/LevelData.h"
#include "level/LevelState.h"

#include <functional>
#include <vector>

namespace hollyfen {

class BubbleCell;
class SpiderCell;

// Decides which spiders throw webs after a move. Create the SpiderManager after the field.
class SpiderManager : public LevelPart {
public:
    explicit SpiderManager(const std::vector<LevelData::Spider>& spiders);
    // Lets the spiders throw webs, then calls `complete`, even if no spider throws.
    void act(std::function<void()> complete);
    void killSpiderInPlace(const BubbleCell& cell);

private:
    void letThrow(const BubbleCell& place, SpiderCell& spider);
    void onThrown(SpiderCell& spider);
    void finishWhenAllHaveThrown();

    int turn_ = 0;
    std::vector<const BubbleCell*> spiderPlaces_;
    std::vector<const SpiderCell*> activeSpiders_;
    std::function<void()> actCallback_;
};

} // namespace hollyfen
