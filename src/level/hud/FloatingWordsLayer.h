#pragma once

#include "runtime/display/Sprite.h"

#include <string>

namespace hollyfen {

// Shows short words and numbers above the field of a running level. Also plays the sounds for several matches in a row. At first,
// this layer is a child of the level. When it shows the first word or number, it moves above everything else on the screen. It is
// disposed when the level ends.
class FloatingWordsLayer : public rt::Sprite {
public:
    static inline rt::Weak<FloatingWordsLayer> instance; // the layer of the running level

    // The following functions do nothing if no level is running.
    static void combo(int step);                    // plays the sounds for a match; `step`: number of matches in this move so far
    static void superwords(const std::string& key); // shows a text in big letters; `key`: its key in the language files
    static void showComboScore(int value, double x, double y);
    static void moveOnTop(); // does nothing while the quit dialog is open

protected:
    void created() override;
};

} // namespace hollyfen
