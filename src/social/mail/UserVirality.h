#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// Levels on which help was asked. Not built yet.
class UserVirality {
public:
    static void setData(const rt::Value&) {}
};

} // namespace hollyfen
