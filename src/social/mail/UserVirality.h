#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// Unused: the game server's list of levels on which the player has asked a friend for help.
class UserVirality {
public:
    static void setData(const rt::Value& levels) { levels_ = levels; }
    static const rt::Value& data() { return levels_; }

private:
    static inline rt::Value levels_;
};

} // namespace hollyfen
