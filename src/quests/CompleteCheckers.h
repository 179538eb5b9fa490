#pragma once

namespace hollyfen {

// Not built yet.
class CompleteCheckers {
public:
    static void checkStarsContract() {}
};

} // namespace hollyfen
