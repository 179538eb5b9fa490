#pragma once

#include "data/Value.h"

namespace hollyfen {

// Not built yet.
class SpawnBugManager {
public:
    explicit SpawnBugManager(const rt::Value&) {}
};

} // namespace hollyfen
