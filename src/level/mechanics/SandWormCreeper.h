#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// The sand worm under the ground. It circles in jerks, and all that is seen of it is the soil that it throws up, which this
// holds.
class SandWormCreeper : public rt::Sprite {
public:
    void start(); // nothing while it runs
    void stop();
    void circle(rt::Point centre, double radius); // field pixels; it takes a second to get there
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
