#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// The levels on which the player has asked a friend for help, as last reported by the game server. Nothing uses this list.
class UserVirality {
public:
    static void setData(const rt::Value& levels) { levels_ = levels; }
    static const rt::Value& data() { return levels_; }

private:
    static inline rt::Value levels_;
};

} // namespace hollyfen
