#pragma once

#include "data/User.h"

namespace hollyfen {

// Not built yet.
class Main {
public:
    static inline User player; // the one live record; a new account starts with a new one
    static inline int MAX_LVL_AVAILABLE = 0;
    static inline int MAX_LOC_AVAILABLE = 0;
    static inline bool DEACTIVATED = false; // in the background
};

} // namespace hollyfen
