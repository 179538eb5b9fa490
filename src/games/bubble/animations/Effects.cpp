/*
 * Passes effects to the current field, which keeps them alive; without a field neither call
 * reaches anything.
 */
#include "games/bubble/animations/Effects.h"

#include "games/bubble/BubbleField.h"

namespace hollyfen {

void holdEffect(std::shared_ptr<rt::Dispatcher> effect) {
    if (BubbleField* field = BubbleField::getInstance()) field->hold(std::move(effect));
}

void releaseEffect(rt::Dispatcher& effect) {
    if (BubbleField* field = BubbleField::getInstance()) field->release(effect);
}

} // namespace hollyfen
