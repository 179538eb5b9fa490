#pragma once

#include "runtime/data/Event.h"

namespace hollyfen {

// The channels of the whole application. The game knows each as the GLOBAL_DISPATCHER of the class named here.
class Dispatchers {
public:
    static rt::Dispatcher& gui() { // Display: GuiEvent
        static rt::Dispatcher dispatcher;
        return dispatcher;
    }
    static rt::Dispatcher& network() { // Connection: NetworkEvent, BodyEvent
        static rt::Dispatcher dispatcher;
        return dispatcher;
    }
};

} // namespace hollyfen
