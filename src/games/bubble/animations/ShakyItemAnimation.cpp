#include "games/bubble/animations/ShakyItemAnimation.h"

// Not built yet.
namespace hollyfen {

ShakyItemAnimation::ShakyItemAnimation(std::shared_ptr<rt::DisplayObject> item) : _item(std::move(item)), _idleScale(_item->scaleY()) {}
void ShakyItemAnimation::start() { dispatch(COMPLETE); }
void ShakyItemAnimation::destroy() { _item = nullptr; }

} // namespace hollyfen
