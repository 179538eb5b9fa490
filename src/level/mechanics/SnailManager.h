#pragma once

#include "runtime/data/Value.h"

#include <functional>

namespace hollyfen {

// Not built yet.
class SnailManager {
public:
    explicit SnailManager(const rt::Value&) {}
    void act(const std::function<void()>& complete) { complete(); }
};

} // namespace hollyfen
