#pragma once

#include "runtime/data/Event.h"
#include "runtime/display/Sprite.h"

namespace hollyfen {

// Lets the picture of a piece wobble once. It can be started again.
class ShakyItemAnimation : public rt::Dispatcher {
public:
    static constexpr const char* COMPLETE = "complete";
    explicit ShakyItemAnimation(std::shared_ptr<rt::DisplayObject> item) : item_(std::move(item)) {}
    const std::shared_ptr<rt::DisplayObject>& item() const { return item_; }
    void start();
    void destroy(); // ends the animation for good, without COMPLETE

private:
    void rest();

    std::shared_ptr<rt::DisplayObject> item_;
};

} // namespace hollyfen
