#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// Not built yet.
class ActionDialog {
public:
    static void create(const rt::Value&) {}
};

} // namespace hollyfen
