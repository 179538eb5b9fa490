#pragma once

#include "runtime/data/Event.h"

namespace hollyfen {

// The application's global event dispatchers.
class Dispatchers {
public:
    // Dispatches the events of the class GuiEvent. Display::GLOBAL_DISPATCHER() returns the same dispatcher.
    static rt::EventDispatcher& gui() {
        static rt::EventDispatcher dispatcher;
        return dispatcher;
    }
    // Dispatches NetworkEvent and BodyEvent. Connection::GLOBAL_DISPATCHER() returns the same dispatcher.
    static rt::EventDispatcher& network() {
        static rt::EventDispatcher dispatcher;
        return dispatcher;
    }
};

} // namespace hollyfen
