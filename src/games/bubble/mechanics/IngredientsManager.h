#pragma once

#include "data/LevelData.h"

namespace hollyfen {

// Not built yet.
class IngredientsManager {
public:
    IngredientsManager(const rt::Value&, const LevelData::Requirements&) {}
};

} // namespace hollyfen
