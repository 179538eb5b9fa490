#pragma once

#include "data/Value.h"

namespace hollyfen {

// Not built yet.
class SpiderManager {
public:
    explicit SpiderManager(const rt::Value&) {}
};

} // namespace hollyfen
