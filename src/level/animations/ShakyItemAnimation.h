#pragma once

#include "runtime/data/Event.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Lets a picture wobble. Each call of start() plays the wobble once.
class ShakyItemAnimation : public rt::EventDispatcher {
public:
    static constexpr const char* COMPLETE = "complete";
    explicit ShakyItemAnimation(std::shared_ptr<rt::DisplayObject> item) : item_(std::move(item)) {}
    const std::shared_ptr<rt::DisplayObject>& item() const { return item_; }
    void start();
    void destroy(); // ends the animation for good; does not send COMPLETE

private:
    void resetItem();

    std::shared_ptr<rt::DisplayObject> item_;
};

} // namespace hollyfen
