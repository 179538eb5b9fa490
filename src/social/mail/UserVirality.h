#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// The game server's list of the levels on which the player has asked a friend for help. The game stores this list but does not
// use it.
class UserVirality {
public:
    static void setData(const rt::Value& levels) { levelsWithHelpRequest_ = levels; }
    static const rt::Value& levelsWithHelpRequest() { return levelsWithHelpRequest_; }

private:
    static inline rt::Value levelsWithHelpRequest_;
};

} // namespace hollyfen
