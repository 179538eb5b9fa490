#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// The levels on which a friend was asked for help, as the server last told them. Nothing depends on them.
class UserVirality {
public:
    static void setData(const rt::Value& levels) { levels_ = levels; }
    static const rt::Value& data() { return levels_; }

private:
    static inline rt::Value levels_;
};

} // namespace hollyfen
