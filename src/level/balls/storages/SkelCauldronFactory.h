#pragma once

namespace hollyfen {

// Not built yet.
class SkelCauldronFactory {
public:
    static void destroyInstance() {}
};

} // namespace hollyfen
