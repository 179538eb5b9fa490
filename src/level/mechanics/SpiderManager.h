#pragma once

#include "data/LevelData.h"
#include "level/LevelState.h"

#include <functional>
#include <vector>

namespace hollyfen {

class BubbleCell;
class SpiderCell;

// Decides which spiders of the level throw webs after a move, and in which direction. The SpiderManager must be created after the
// field.
class SpiderManager : public LevelPart {
public:
    explicit SpiderManager(const std::vector<LevelData::Spider>& spiders);
    // Lets the spiders throw webs and calls `complete` when the last web has landed. If no spider throws, calls `complete`
    // immediately.
    void act(std::function<void()> complete);
    void killSpiderInPlace(const BubbleCell& cell);

private:
    void letSpiderThrow(const BubbleCell& place, SpiderCell& spider);
    void onWebsThrown(SpiderCell& spider);
    void finishWhenAllHaveThrown();

    int turn_ = 0;
    std::vector<const BubbleCell*> spiderPlaces_;
    std::vector<const SpiderCell*> activeSpiders_;
    std::function<void()> actCallback_;
};

} // namespace hollyfen
