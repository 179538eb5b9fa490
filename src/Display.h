#pragma once

#include "data/Event.h"

namespace hollyfen {

// Not built yet.
class Display {
public:
    static rt::Dispatcher& GLOBAL_DISPATCHER() {
        static rt::Dispatcher dispatcher;
        return dispatcher;
    }
    static void dispEvent(std::string_view type, rt::Value param = {}) { GLOBAL_DISPATCHER().dispatch(type, std::move(param)); }
};

} // namespace hollyfen
