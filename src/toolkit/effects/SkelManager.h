#pragma once

#include "runtime/skeleton/Armature.h"

namespace hollyfen {

// Keeps the atlases and skeletons of all SkelFactory objects in memory.
class SkelManager {
public:
    static SkelManager* getInstance() {
        static SkelManager manager;
        return &manager;
    }
    rt::ArmatureFactory& factory() { return factory_; }

private:
    SkelManager() = default;
    rt::ArmatureFactory factory_;
};

} // namespace hollyfen
