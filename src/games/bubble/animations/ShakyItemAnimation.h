#pragma once

#include "data/Event.h"
#include "display/Sprite.h"

namespace hollyfen {

// One wobble of a piece's picture; may be started again.
class ShakyItemAnimation : public rt::Dispatcher {
public:
    static constexpr const char* COMPLETE = "complete";
    explicit ShakyItemAnimation(std::shared_ptr<rt::DisplayObject> item) : _item(std::move(item)) {}
    const std::shared_ptr<rt::DisplayObject>& item() const { return _item; }
    void start();
    void destroy(); // ends it for good, without COMPLETE

private:
    void rest();

    std::shared_ptr<rt::DisplayObject> _item;
};

} // namespace hollyfen
