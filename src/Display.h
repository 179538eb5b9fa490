#pragma once

#include "data/Event.h"
#include "ui/event/GuiEvent.h"

namespace hollyfen {

// Not built yet.
class Display {
public:
    static rt::Dispatcher& GLOBAL_DISPATCHER() {
        static rt::Dispatcher dispatcher;
        return dispatcher;
    }
    static void freezeAll() {} // the screen below takes no touches
    static void unfreezeAll() {}
    static void updateSocNetworkPanelState() {}
    static void dispEvent(std::string_view type, rt::Value param = {}) { GLOBAL_DISPATCHER().dispatch(GuiEvent(std::string(type), std::move(param))); }
};

} // namespace hollyfen
