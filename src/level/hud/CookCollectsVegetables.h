#pragma once

namespace hollyfen {

// The last step of a won level. The cook does not appear: show() ends the level immediately.
class CookCollectsVegetables {
public:
    static CookCollectsVegetables& getInstance();
    static inline bool onScreen = false;
    void show() { hide(); }
    void hide();
};

} // namespace hollyfen
