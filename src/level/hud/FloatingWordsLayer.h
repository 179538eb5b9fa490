#pragma once

#include "runtime/display/Sprite.h"

#include <string>

namespace hollyfen {

// Shows short words and numbers in front of the field, and plays the sounds for matches.
class FloatingWordsLayer : public rt::Sprite {
public:
    static inline rt::Weak<FloatingWordsLayer> instance; // the layer of the running level

    // The following functions do nothing if no level is running.
    static void playComboSounds(int step);           // plays the sounds for a match; `step` is 1 for the first match of a move
    static void showBigText(const std::string& key); // shows a text in big letters; `key`: its key in the language files
    static void showComboScore(int value, double x, double y);
    static void moveOnTop(); // moves this layer in front of everything else, unless the quit dialog is open

protected:
    void onCreated() override;
};

} // namespace hollyfen
