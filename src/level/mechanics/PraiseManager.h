#pragma once

namespace hollyfen {

// Not built yet.
class PraiseManager {
public:
    static PraiseManager& getInstance() {
        static PraiseManager manager;
        return manager;
    }
    void praiseUpline(int) {}       // a cascade step
    void praiseSuperElement(int) {} // a power
};

} // namespace hollyfen
