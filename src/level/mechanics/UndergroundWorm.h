#pragma once

#include "runtime/anim/Clock.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Shows the soil that the sand worm throws up while it creeps in a circle under the ground. The worm itself is invisible.
class UndergroundWorm : public rt::Sprite {
public:
    void start(); // does nothing if the worm is already moving
    void stop();
    // Changes the circle along which the worm creeps. The worm reaches the new circle after one second. `centre` and `radius` are
    // in field pixels.
    void setCircle(rt::Point centre, double radius);
    rt::Point headPosition() const; // the position at which the worm throws up soil

protected:
    void onCreated() override { setTouchable(false); }

private:
    void moveWormOneStep();
    void raiseDust();

    rt::Point centre_;
    double radius_ = 0, angle_ = 0;
    std::shared_ptr<rt::DelayedCall> wormStepTimer_, dustTimer_;
};

} // namespace hollyfen
