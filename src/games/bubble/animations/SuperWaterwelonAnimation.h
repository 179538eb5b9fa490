#pragma once

#include "games/bubble/animations/ExplodeAnimation.h"

namespace hollyfen {

// A whirl that pulls the 5 by 5 square in, then a blast that throws it out.
class SuperWaterwelonAnimation : public ExplodeAnimation {
public:
    static constexpr const char* ABSORB = "absorb";
    static constexpr const char* EXPLODE = "explode";
    static constexpr const char* BLAST_COEF = "watermelon";
    using ExplodeAnimation::ExplodeAnimation;
    static void destructor() {}
    void start(std::string_view phase) { // Not built yet.
        rt::timers().after(phase == ABSORB ? 1200 : 1000, this, [this] { complete(); });
    }
};

} // namespace hollyfen
