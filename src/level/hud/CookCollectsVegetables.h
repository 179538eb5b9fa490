#pragma once

namespace hollyfen {

// The last step of a won level, after the banner. It shows nothing and ends the level at once.
class CookCollectsVegetables {
public:
    static CookCollectsVegetables& getInstance();
    static inline bool onScreen = false;
    void show() { hide(); }
    void hide();
};

} // namespace hollyfen
