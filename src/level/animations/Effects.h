#pragma once

#include "runtime/data/Event.h"

#include <memory>

namespace hollyfen {

// Effects without a parent (a piece flying to its counter) live until their level ends or until they are let go; all that they
// asked for ends with them.
void holdEffect(std::shared_ptr<rt::Dispatcher> effect);
void releaseEffect(rt::Dispatcher& effect); // by the effect itself, once nothing of it is left on the screen

template <class T, class... Args>
std::shared_ptr<T> makeEffect(Args&&... args) {
    auto effect = std::make_shared<T>(std::forward<Args>(args)...);
    holdEffect(effect);
    return effect;
}

} // namespace hollyfen
