/*
 * Adds empty calls to a sprite: combos and scores show nothing, and instance starts as null.
 */
#pragma once

#include "display/Sprite.h"

namespace hollyfen {

// Not built yet.
class FloatingWordsLayer : public rt::Sprite {
public:
    static inline FloatingWordsLayer* instance = nullptr;
    static void combo(int) {}
    static void destructor() {}
    void moveOnTop() {}
    void showComboScore(int, double, double) {}
};

} // namespace hollyfen
