#pragma once

#include "data/LevelData.h"
#include "level/LevelState.h"

#include <functional>

namespace hollyfen {

class BubbleCell;
class SnailBall;

// After every move, each snail eats a vegetable beside it, crawls into its cell and leaves goo behind. The manager must be
// created after the field.
class SnailManager : public LevelPart {
public:
    explicit SnailManager(const std::vector<LevelData::Snail>& snails);
    // Calls `complete` once, when the last snail has arrived. Calls it immediately if no snail crawls.
    void act(std::function<void()> complete);

private:
    void crawl(BubbleCell& from, BubbleCell& to);
    void onArrival(SnailBall& snail, BubbleCell& cell);
    void finishWhenAllHaveArrived();

    int crawling_ = 0;
    std::function<void()> actCallback_;
};

} // namespace hollyfen
