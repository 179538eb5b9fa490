#pragma once

namespace hollyfen {

// The last step of a won level, after its banner: it ends the level at once.
class CookCollectsVegetables {
public:
    static CookCollectsVegetables& getInstance();
    static inline bool onScreen = false;
    void show() { hide(); } // there is nothing to see
    void hide();
};

} // namespace hollyfen
