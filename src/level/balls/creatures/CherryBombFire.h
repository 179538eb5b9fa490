#pragma once

namespace hollyfen {

// Not built yet.
class CherryBombFire {
public:
    static void destructor() {}
};

} // namespace hollyfen
