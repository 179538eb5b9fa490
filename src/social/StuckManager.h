#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// Friends who cannot get past a level. Not built yet.
class StuckManager {
public:
    static StuckManager& instance() {
        static StuckManager manager;
        return manager;
    }
    void updateStuckList() {}
    void setStuckList(const rt::Value&) {}
};

} // namespace hollyfen
