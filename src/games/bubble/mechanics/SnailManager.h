#pragma once

#include "data/Value.h"

namespace hollyfen {

// Not built yet.
class SnailManager {
public:
    explicit SnailManager(const rt::Value&) {}
};

} // namespace hollyfen
