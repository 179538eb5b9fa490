#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// The sand worm under the ground. It moves in a circle, in short jerks. Only the soil that it throws up is visible; these
// particles are children of this sprite.
class SandWormCreeper : public rt::Sprite {
public:
    void start(); // does nothing if the worm is already moving
    void stop();
    void circle(rt::Point centre, double radius); // in field pixels; the worm needs one second to get there
    rt::Point head() const;

protected:
    void created() override { setTouchable(false); }

private:
    void creep();
    void raiseDust();

    rt::Point centre_;
    double radius_ = 0, angle_ = 0;
    std::shared_ptr<rt::DelayedCall> creepTimer_, dustTimer_;
};

} // namespace hollyfen
