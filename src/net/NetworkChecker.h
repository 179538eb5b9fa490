#pragma once

#include "anim/Timers.h"
#include "data/Event.h"

#include <functional>

namespace hollyfen {

// Not built yet.
class NetworkChecker : public rt::Dispatcher {
public:
    static constexpr const char* STATUS = "status";
    static NetworkChecker& getInstance() {
        static NetworkChecker checker;
        return checker;
    }
    void startChecking(bool = false) {
        rt::timers().after(1, this, [this] { dispatch(STATUS); });
    }
    void checkNetwork(std::function<void(bool)> answered, bool = true, bool = false) { answered(available); }
    bool networkAvailable(bool = true) const { return available; } // true: tells the player when there is none
    void activateHandler() {}
    void deactivateHandler() {}
    bool available = false;
};

} // namespace hollyfen
