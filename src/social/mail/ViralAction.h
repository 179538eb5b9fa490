#pragma once

#include "runtime/data/Value.h"

namespace hollyfen {

// Not built yet.
class ViralAction {
public:
    static ViralAction& instance() {
        static ViralAction action;
        return action;
    }
    bool showActionButton() const { return false; }
    void setAction(const rt::Value&) {}
};

} // namespace hollyfen
