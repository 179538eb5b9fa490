#include "level/animations/Effects.h"

#include "level/field/BubbleField.h"

namespace hollyfen {

void holdEffect(std::shared_ptr<rt::Dispatcher> effect) {
    if (BubbleField* field = BubbleField::getInstance()) field->hold(std::move(effect));
}

void releaseEffect(rt::Dispatcher& effect) {
    if (BubbleField* field = BubbleField::getInstance()) field->release(effect);
}

} // namespace hollyfen
