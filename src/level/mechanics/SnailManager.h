#pragma once

#include "data/LevelData.h"
#include "level/LevelState.h"

#include <functional>

namespace hollyfen {

// Not built yet.
class SnailManager : public LevelPart {
public:
    explicit SnailManager(const std::vector<LevelData::Snail>&) {}
    void act(const std::function<void()>& complete) { complete(); }
};

} // namespace hollyfen
