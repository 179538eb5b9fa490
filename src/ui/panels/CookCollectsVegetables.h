#pragma once

namespace hollyfen {

// Not built yet.
class CookCollectsVegetables {
public:
    static inline bool onScreen = false; // while the cook carries the harvest away
};

} // namespace hollyfen
