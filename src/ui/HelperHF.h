#pragma once

#include "display/Sprite.h"

namespace hollyfen {

class BubbleField;
class Game;

// The tutorial's overlay. Not built yet.
class HelperHF : public rt::Sprite {
public:
    static inline bool onScreen = false, onScreenSessionHelper = false;
    static inline bool noNoGodPleasesNoNoooooClick = false; // no touch reaches the field
    static HelperHF& getInstance() {
        static const auto helper = rt::make<HelperHF>();
        return *helper;
    }
    static bool hasInstance() { return false; }
    static bool canMoveTo(int, int) { return true; }
    static bool inHotItems(const rt::DisplayObject*) { return true; }
    static bool seeHelper() { return false; }
    static bool needLearnGame(int) { return false; }
    bool absenceHelper(const Game&) { return true; }
    bool learnGame(BubbleField&, const Game&) { return false; }
    void animateHide() {}
};

} // namespace hollyfen
