#pragma once

namespace hollyfen {

// The last step of a won level, after the banner "level completed". The cook does not really appear: show() has no animation and
// ends the level immediately.
class CookCollectsVegetables {
public:
    static CookCollectsVegetables& getInstance();
    static inline bool onScreen = false;
    void show() { hide(); }
    void hide();
};

} // namespace hollyfen
