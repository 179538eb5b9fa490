#pragma once

#include "data/LevelData.h"
#include "level/LevelState.h"

#include <functional>

namespace hollyfen {

class BubbleCell;
class SnailBall;

// After every move each snail eats a vegetable beside it, crawls there and leaves goo behind. Made when the field stands.
class SnailManager : public LevelPart {
public:
    explicit SnailManager(const std::vector<LevelData::Snail>& snails);
    void act(std::function<void()> complete); // once, when the last snail has arrived; at once when none crawls

private:
    void crawl(BubbleCell& from, BubbleCell& to);
    void onArrival(SnailBall& snail, BubbleCell& cell);
    void finishWhenAllHaveArrived();

    int crawling_ = 0;
    std::function<void()> actCallback_;
};

} // namespace hollyfen
