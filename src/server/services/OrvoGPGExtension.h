#pragma once

#include "runtime/data/Event.h"

namespace hollyfen {

// The game services of the device. Not built yet.
class OrvoGPGExtension {
public:
    static rt::Dispatcher& dispatcher() {
        static rt::Dispatcher events;
        return events;
    }
    static bool isSupported() { return false; }
    static bool isInited() { return false; }
    static void init() {}
    static void loadAdvertisingID() {} // sends ADVERTISING_ID_LOADED
};

} // namespace hollyfen
