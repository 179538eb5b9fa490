#pragma once

#include "runtime/data/Event.h"

namespace hollyfen {

// The application's global event dispatchers. Higher layers use the functions named in the comments.
class Dispatchers {
public:
    static rt::Dispatcher& gui() { // Display::GLOBAL_DISPATCHER(), for GuiEvent
        static rt::Dispatcher dispatcher;
        return dispatcher;
    }
    static rt::Dispatcher& network() { // Connection::GLOBAL_DISPATCHER(), for NetworkEvent and BodyEvent
        static rt::Dispatcher dispatcher;
        return dispatcher;
    }
};

} // namespace hollyfen
