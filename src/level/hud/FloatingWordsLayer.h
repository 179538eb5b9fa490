#pragma once

#include "runtime/display/Sprite.h"

#include <string>

namespace hollyfen {

// Shows short words and numbers over a running level, and plays the sounds of a cascade. The layer starts as a child of the
// level. The first word or number moves it above all screens, but it is still disposed when the level ends.
class FloatingWordsLayer : public rt::Sprite {
public:
    static inline rt::Weak<FloatingWordsLayer> instance; // the layer of the running level

    // These functions do nothing if there is no layer.
    static void combo(int step);                    // plays the sounds for the n-th match of a move
    static void superwords(const std::string& key); // shows a text in big letters
    static void showComboScore(int value, double x, double y);
    static void moveOnTop(); // does nothing while the quit dialog is open

protected:
    void created() override;
};

} // namespace hollyfen
