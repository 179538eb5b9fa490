#pragma once

#include "data/LevelData.h"
#include "level/LevelState.h"

#include <functional>

namespace hollyfen {

class BubbleCell;
class SnailBall;

// After every move, each snail eats a neighbouring vegetable, takes its cell and leaves goo behind.
class SnailManager : public LevelPart {
public:
    explicit SnailManager(const std::vector<LevelData::Snail>& snails); // the field must already exist
    // Lets the snails crawl, then calls `complete`, even if no snail can crawl.
    void act(std::function<void()> complete);

private:
    void crawl(BubbleCell& from, BubbleCell& to);
    void onArrival(SnailBall& snail, BubbleCell& cell);
    void finishWhenAllHaveArrived();

    int crawling_ = 0;
    std::function<void()> actCallback_;
};

} // namespace hollyfen
