#pragma once

#include "data/LevelData.h"
#include "level/LevelState.h"

#include <functional>
#include <vector>

namespace hollyfen {

class BubbleCell;
class SpiderCell;

// The spiders of a level: which of them throw after a move, and at what. Made when the field stands.
class SpiderManager : public LevelPart {
public:
    explicit SpiderManager(const std::vector<LevelData::Spider>& spiders);
    void act(std::function<void()> complete); // once, when the last web has landed; at once when none flies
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
