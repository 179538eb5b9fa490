#pragma once

#include "data/LevelData.h"
#include "level/LevelState.h"

#include <functional>

namespace hollyfen {

class BubbleCell;
class SnailBall;

// Moves the snails after every move of the player. Each snail eats a neighbouring vegetable, crawls into the vegetable's cell and
// leaves goo behind.
class SnailManager : public LevelPart {
public:
    explicit SnailManager(const std::vector<LevelData::Snail>& snails); // the field must already exist
    // Lets the snails crawl and calls `complete` when the last snail has arrived. If no snail can crawl, calls `complete`
    // immediately.
    void act(std::function<void()> complete);

private:
    void crawl(BubbleCell& from, BubbleCell& to);
    void onArrival(SnailBall& snail, BubbleCell& cell);
    void finishWhenAllHaveArrived();

    int crawlingSnailCount_ = 0;
    std::function<void()> actCallback_;
};

} // namespace hollyfen
