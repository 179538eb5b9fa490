#pragma once

namespace hollyfen {

// The notifications that call the player back. Not built yet.
class CorvidCoreMobile {
public:
    static CorvidCoreMobile& instance() {
        static CorvidCoreMobile planner;
        return planner;
    }
    void init() {}
    void initAFKLocalPushes() {} // plans all of them anew
    void cancelAFKLocalPushes() {}
};

} // namespace hollyfen
