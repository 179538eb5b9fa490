#pragma once

#include "level/animations/ExplodeAnimation.h"

namespace rt {
class FrameClip;
}

namespace hollyfen {

// The explosion of a T bomb, which throws the pieces of a 3 by 3 square apart.
class TBombAnimation : public ExplodeAnimation {
public:
    using ExplodeAnimation::ExplodeAnimation;
    void start();

protected:
    virtual void explode();

    std::shared_ptr<rt::FrameClip> explosionClip_;
};

} // namespace hollyfen
