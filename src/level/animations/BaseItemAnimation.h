#pragma once

#include "level/animations/Effect.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Tweens of one display object, which stays where it is when they end.
class BaseItemAnimation : public Effect {
public:
    explicit BaseItemAnimation(std::shared_ptr<rt::DisplayObject> item) : item_(std::move(item)) {}
    virtual void start(int delay = 0); // the delay counts in subclasses only

protected:
    virtual void addItemTweens() {}
    void animationsComplete();
    void removeItemTweens();
    void dispose();

    std::shared_ptr<rt::DisplayObject> item_;
};

} // namespace hollyfen
