#pragma once

#include "runtime/data/Value.h"

#include <functional>

namespace hollyfen {

class BubbleCell;

// Not built yet.
class SpiderManager {
public:
    explicit SpiderManager(const rt::Value&) {}
    void act(const std::function<void()>& complete) { complete(); }
    void killSpiderInPlace(const BubbleCell&) {}
};

} // namespace hollyfen
