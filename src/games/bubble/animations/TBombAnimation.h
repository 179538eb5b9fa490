#pragma once

#include "games/bubble/animations/ExplodeAnimation.h"

namespace hollyfen {

// The 3 by 3 square.
class TBombAnimation : public ExplodeAnimation {
public:
    using ExplodeAnimation::ExplodeAnimation;
    static void destructor() {}
    void start() { rt::timers().after(500, this, [this] { complete(); }); } // Not built yet.
};

} // namespace hollyfen
