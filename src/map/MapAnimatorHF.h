#pragma once

namespace hollyfen {

// What moves on the locations of the map. Not built yet.
class MapAnimatorHF {
public:
    static void deleteAllAnimation() {}
};

} // namespace hollyfen
