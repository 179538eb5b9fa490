#pragma once

#include "base/OwnedCall.h"
#include "runtime/data/Value.h"
#include "runtime/display/DisplayObject.h"

namespace hollyfen {

// Friends who cannot get past a level. Not built yet.
class StuckManager {
public:
    static StuckManager& instance() {
        static StuckManager manager;
        return manager;
    }
    void updateStuckList() {}
    void unstuck(const std::string&, const std::string&, const std::vector<rt::DisplayPtr>&, OwnedCall<> = {}) {}
    std::string getLevelType(const std::string&) const { return "move"; }
    void setStuckList(const rt::Value&) {}
};

} // namespace hollyfen
