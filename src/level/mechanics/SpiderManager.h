#pragma once

#include "data/LevelData.h"
#include "level/LevelState.h"

#include <functional>
#include <vector>

namespace hollyfen {

class BubbleCell;
class SpiderCell;

// Decides which of a level's spiders throw webs after a move, and in which direction. The manager must be created after the
// field.
class SpiderManager : public LevelPart {
public:
    explicit SpiderManager(const std::vector<LevelData::Spider>& spiders);
    // Calls `complete` once, when the last web has landed. Calls it immediately if no web is thrown.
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
