#pragma once

#include "level/animations/Effect.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Base class for short animations of one display object. The object stays on the stage when the animation ends.
class BaseItemAnimation : public Effect {
public:
    explicit BaseItemAnimation(std::shared_ptr<rt::DisplayObject> item) : item_(std::move(item)) {}
    virtual void start(int delay = 0); // the base class ignores the delay

protected:
    virtual void addItemTweens() {}
    void animationsComplete();
    void removeItemTweens();
    void stopTweensAndShutDown();

    std::shared_ptr<rt::DisplayObject> item_;
};

} // namespace hollyfen
