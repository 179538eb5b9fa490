#pragma once

namespace hollyfen {

// Not built yet.
class SandWorm {
public:
    static inline bool enableSound = false;
    void init() {}
    void kill() {}
};

} // namespace hollyfen
