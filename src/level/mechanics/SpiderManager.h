#pragma once

#include "data/LevelData.h"
#include "level/LevelState.h"

#include <functional>

namespace hollyfen {

class BubbleCell;

// Not built yet.
class SpiderManager : public LevelPart {
public:
    explicit SpiderManager(const std::vector<LevelData::Spider>&) {}
    void act(const std::function<void()>& complete) { complete(); }
    void killSpiderInPlace(const BubbleCell&) {}
};

} // namespace hollyfen
